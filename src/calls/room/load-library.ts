import { loadForCall } from "@/derived/calls/is-in-call";

/** The media library, and what joins it to the page: the largest part of a call's code. */
export const loadLibrary = () => loadForCall(() => import("./live-room"));
