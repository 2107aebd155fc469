/*
 * Picks one of three forms for a document, in a fixed order: a link in a new tab if it has a web
 * address, else a button that opens its body in a dialog, else bare text. The dialog's open state
 * is the only state here.
 */
import { useState } from "react";
import type { ConsentDocument } from "@/identity/api/config-api";
import {
  DialogBody,
  DialogDescription,
  DialogHeader,
  DialogTitle,
} from "@/ui/overlays/DialogParts";
import { ResponsiveDialog, ResponsiveDialogContent } from "@/ui/overlays/ResponsiveDialog";
import { TextButton } from "../frame/TextButton";
import { isHttpUrl } from "./consent-documents";

type Props = { document: ConsentDocument; label?: string };

/** Leads to a legal text: on the web, else in a dialog. Without either it's only a name. */
export function LegalDocumentLink({ document, label }: Props) {
  // Stands above the early returns because React needs the same hooks on each draw.
  const [isOpen, setOpen] = useState(false);
  const { url, body, version } = document;
  // The dialog is headed by this name even where a `label` replaces it in the link.
  const name = document.title || document.key;
  const text = label ?? name;
  // An address that isn't http(s) is never put into `href`; the body is tried instead.
  if (url && isHttpUrl(url)) {
    return (
      <TextButton asChild className="inline">
        <a href={url} target="_blank" rel="noopener noreferrer">
          {text}
        </a>
      </TextButton>
    );
  }
  if (!body) return <span>{text}</span>;
  return (
    <>
      <TextButton className="inline" onClick={() => setOpen(true)}>
        {text}
      </TextButton>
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
