// The model's library notes a number for this device, its processor and memory for its maker, and would send them.
// It asks the process, not the thread that it runs on: whoever starts that thread loads this file as well.
process.env.ORT_DISABLE_TELEMETRY = '1';
