/// <reference types="vite/client" />

declare const __APP_VERSION__: string;
declare const __APP_COMMIT__: string;
declare const __APP_BUILD__: number;
declare const __APP_BUILT_AT__: string;

/** A part of a dictionary, which the build cuts out. */
declare module "*?start" {
  const texts: object;
  export default texts;
}
declare module "*?later" {
  const texts: object;
  export default texts;
}
