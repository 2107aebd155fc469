import { createRequest } from "./request";

/**
 * Fills the slots on a page that nobody signs in for, a little later: the code of all folders of
 * screens comes for it. The signed-in app does the same by itself.
 */
export const fillSlots = createRequest<void>();
