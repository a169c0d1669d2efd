#include "QtHeaders.h"
