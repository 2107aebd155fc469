import { Dialog as Primitive } from "radix-ui";
import { type ComponentProps, type ReactNode, useContext } from "react";
import { createPortal } from "react-dom";
import { cn } from "@/ui/cn";
import { Button } from "@/ui/controls/Button";
import { Form } from "@/ui/controls/Form";
import { InsideFormContext, useDialogState, usePageDialog } from "./dialog-context";
import { PageHeaderAction } from "./PageHeader";

/** The name of a dialog; on a page it stands in the header. */
export function DialogTitle({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.Title>) {
  const { isSheet } = useDialogState();
  const { isPage, titleSlot } = usePageDialog();
  return (
    <>
      <Primitive.Title
        data-slot="dialog-title"
        className={
          isPage
            ? "sr-only"
            : cn(
                "text-balance font-bold font-title",
                isSheet ? "text-base" : "text-lg tracking-tight",
                className,
              )
        }
        {...props}
      >
        {children}
      </Primitive.Title>
      {titleSlot && createPortal(children, titleSlot)}
    </>
  );
}

export function DialogDescription({
  className,
  ...props
}: ComponentProps<typeof Primitive.Description>) {
  return (
    <Primitive.Description
      data-slot="dialog-description"
      className={cn("text-pretty text-muted-foreground text-sm", className)}
      {...props}
    />
  );
}

export function DialogClose(props: ComponentProps<typeof Primitive.Close>) {
  return <Primitive.Close data-slot="dialog-close" {...props} />;
}

export function DialogHeader({ className, ...props }: ComponentProps<"div">) {
  const { isSheet } = useDialogState();
  const { isPage } = usePageDialog();
  return (
    <div
      data-slot="dialog-header"
      className={cn(
        "flex flex-col gap-1 text-left",
        isSheet && !isPage && "pr-10",
        // A page shows the title in its own header: what is left here may be nothing to see.
        isPage && "not-has-[>:not(.sr-only)]:hidden",
        className,
      )}
      {...props}
    />
  );
}

/** The part between header and footer that scrolls. */
export function DialogBody({ className, ...props }: ComponentProps<"div">) {
  return (
    <div
      data-slot="dialog-body"
      className={cn(
        // Reaches beyond its content: the rings of focus mustn't be cut.
        "-mx-5 -my-1 min-h-0 flex-1 overflow-y-auto overscroll-contain px-5 py-1",
        className,
      )}
      {...props}
    />
  );
}

type DialogFooterProps = ComponentProps<"div"> & {
  /** Hides the footer on a page; without it, it's hidden there inside a `DialogForm`. */
  pageHidden?: boolean;
};

export function DialogFooter({ pageHidden, className, ...props }: DialogFooterProps) {
  const { isPage } = usePageDialog();
  const isInsideForm = useContext(InsideFormContext);
  return (
    <div
      data-slot="dialog-footer"
      className={cn(
        "flex flex-col-reverse gap-2 sm:flex-row sm:justify-end",
        className,
        isPage && (pageHidden ?? isInsideForm) && "hidden",
      )}
      {...props}
    />
  );
}

/** The form that `DialogSubmit` submits, wherever the button stands. */
export function DialogForm({ className, ...props }: ComponentProps<"form">) {
  const { formId } = useDialogState();
  return (
    <InsideFormContext value={true}>
      <Form
        data-slot="dialog-form"
        id={formId}
        className={cn("flex min-h-0 flex-1 flex-col gap-4", className)}
        {...props}
      />
    </InsideFormContext>
  );
}

type DialogActionProps = ComponentProps<typeof Button> & {
  /** The label in the header of a page, where there is little room. */
  pageChildren?: ReactNode;
};

/** The main button of a dialog; on a page it moves into the header. */
export function DialogAction({
  pageChildren,
  variant,
  size,
  className,
  children,
  ...props
}: DialogActionProps) {
  const { isPage, actionSlot } = usePageDialog();
  if (!isPage) {
    return (
      <Button variant={variant} size={size} className={className} {...props}>
        {children}
      </Button>
    );
  }
  if (!actionSlot) return null;
  return createPortal(
    <PageHeaderAction {...props}>{pageChildren ?? children}</PageHeaderAction>,
    actionSlot,
  );
}

/** A `DialogAction` that submits the dialog's form. */
export function DialogSubmit(props: DialogActionProps) {
  const { formId } = useDialogState();
  return <DialogAction type="submit" form={formId} {...props} />;
}
