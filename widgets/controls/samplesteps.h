#pragma once

// Steps a time that is counted in samples by tenths: of a second for a rate in hertz, of a millisecond for a
// rate in kilohertz.
int stepTenthsOfSecond(int samples, int steps, double rate);
