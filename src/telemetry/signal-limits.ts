/** Where a collector takes what. */
export const signalUrls = (endpoint: string) => ({
  traces: `${endpoint}/v1/traces`,
  logs: `${endpoint}/v1/logs`,
  metrics: `${endpoint}/v1/metrics`,
});

/** How many go with one request at most. */
export const mostAtOnce = { spans: 64, logs: 32 };
/** How long they wait until that many are there. */
export const gatherMs = 5000;
/** How many wait at most while none can be sent; what comes then is lost. */
export const mostWaiting = 2048;
