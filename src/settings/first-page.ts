/** Where the settings open when nobody asks for a page. */
export const firstPage = "appearance";
