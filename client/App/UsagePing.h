#pragma once

// Counts this start for the statistics of earlier versions, if the service
// still keeps them (LQServiceSettings::usagePing).
void sendUsagePing();
