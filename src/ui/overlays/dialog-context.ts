import { createContext, useContext } from "react";

export type ResponsiveDialogState = {
  isSheet: boolean;
  /** The caller gave a way to close it. */
  dismissible: boolean;
  close: () => void;
  /** The id of the dialog's form: its submit button may stand outside of it. */
  formId: string;
};

export const ResponsiveDialogContext = createContext<ResponsiveDialogState>({
  isSheet: false,
  dismissible: true,
  close: () => {},
  formId: "",
});

export const useDialogState = () => useContext(ResponsiveDialogContext);

export type PageDialogState = {
  /** The dialog fills the screen and has a header bar. */
  isPage: boolean;
  /** The places in the header that take the title and the main action; absent when it is filled. */
  titleSlot?: HTMLElement | null;
  actionSlot?: HTMLElement | null;
};

export const PageDialogContext = createContext<PageDialogState>({ isPage: false });

export const usePageDialog = () => useContext(PageDialogContext);

/** True for whatever stands inside a `DialogForm`. */
export const InsideFormContext = createContext(false);
