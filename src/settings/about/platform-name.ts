const names: Partial<Record<string, string>> = {
  win32: "Windows",
  darwin: "macOS",
  linux: "Linux",
};

/** Where the app runs; a browser on any system is the web. */
export const platformName = names[globalThis.desktopBridge?.platform ?? ""] ?? "Web";
