/*
 * Picks one of three forms for a legal document. A web address wins and opens in a new tab;
 * without one, a text opens in a dialog kept by this component; with neither, the name stands as
 * plain text. The label can be replaced through `children`, but the dialog is still headed by the
 * document's own name.
 */
import { type ReactNode, useState } from "react";
import type { ConsentDocument } from "@/identity/api/config-api";
import { Button } from "@/ui/controls/Button";
import {
  DialogBody,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { isHttpUrl } from "./consent-documents";

type Props = {
  document: ConsentDocument;
  /** Instead of the name of the document. */
  children?: ReactNode;
};

/** Leads to a legal text: on the web, else in a dialog. Without either it's only a name. */
export function LegalDocumentLink({ document, children }: Props) {
  const [isOpen, setOpen] = useState(false);
  const { url, body, version } = document;
  // An empty title falls back to the key as well, which `??` wouldn't do.
  const name = document.title || document.key;
  const text = children ?? name;
  // Only http and https addresses become links. Something like `javascript:` or a relative path is
  // passed over, and the document goes on to its body or its bare name.
  if (url && isHttpUrl(url)) {
    return (
      <Button variant="link" asChild className="inline">
        <a href={url} target="_blank" rel="noopener noreferrer">
          {text}
        </a>
      </Button>
    );
  }
  if (!body) return <span>{text}</span>;
  return (
    <>
      <Button variant="link" className="inline" onClick={() => setOpen(true)}>
        {text}
      </Button>
      <ResponsiveDialog open={isOpen} onOpenChange={setOpen}>
        <ResponsiveDialogContent className="sm:max-w-120" shouldFocusContent>
          <DialogHeader>
            <DialogTitle>{name}</DialogTitle>
            <DialogDescription>{version ? `v${version}` : " "}</DialogDescription>
          </DialogHeader>
          <DialogBody className="whitespace-pre-line">{body}</DialogBody>
        </ResponsiveDialogContent>
      </ResponsiveDialog>
    </>
  );
}
