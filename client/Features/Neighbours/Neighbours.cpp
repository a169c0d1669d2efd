#include "Neighbours.h"

Neighbours& Neighbours::all() {
    static Neighbours neighbours;
    return neighbours;
}
