/*
 * Builds the parts of a centred modal dialog on Radix's Dialog. `Dialog` holds the open state, and
 * the trigger, close, title and description parts reach it through context, so they must be
 * rendered inside that root. `DialogContent` leaves the portal, the overlay and the focus handling
 * to `ModalContent`, and adds the position, the width, an error boundary and a corner close
 * button.
 */
import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { Button } from "../controls/button.tsx";
import { createStyledComponent } from "../create-styled-component.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { dialogFootRef } from "../page/window-foot.ts";
import { RetryErrorBoundary } from "../status/retry-error-boundary.tsx";
import { CornerCloseButton, ModalContent } from "./modal-content.tsx";

export const Dialog = Primitive.Root;

export const DialogTrigger = createStyledComponent(Primitive.Trigger, "dialog-trigger");
export const DialogClose = createStyledComponent(Primitive.Close, "dialog-close");

interface DialogContentProps extends ComponentProps<typeof Primitive.Content> {
  size?: "sm" | "md";
  showCloseButton?: boolean;
}

/**
 * These limits apply from the `sm` breakpoint up. Below it, the dialog is as wide as the window
 * minus 2rem. Without a `size`, `DialogContent` falls back to `sm:max-w-lg`.
 */
const WIDTH = { sm: "sm:max-w-[440px]", md: "sm:max-w-[560px]" };

/**
 * The close button is outside the error boundary, so the dialog can still be closed when its
 * children fail to render.
 */
export function DialogContent({
  size,
  showCloseButton = true,
  className,
  children,
  ...attributes
}: DialogContentProps) {
  return (
    <ModalContent
      kind="dialog"
      className={mergeClasses(
        "top-1/2 left-1/2 grid max-h-[calc(100dvh-4rem)] w-[calc(100vw-2rem)] -translate-1/2 gap-4",
        "rounded-dialog p-5 aura:gap-5 aura:p-6",
        "transition-[opacity,scale] duration-150 starting:scale-[0.97]",
        size ? WIDTH[size] : "sm:max-w-lg",
        className,
      )}
      {...attributes}
    >
      <RetryErrorBoundary contentName="this dialog">{children}</RetryErrorBoundary>
      {showCloseButton && (
        <DialogClose asChild>
          <CornerCloseButton className="top-4 aura:top-5" />
        </DialogClose>
      )}
    </ModalContent>
  );
}

export const DialogHeader = createStyledComponent("div", "dialog-header", "flex flex-col gap-1.5 pr-8");

interface DialogFooterProps extends ComponentProps<"div"> {
  showCloseButton?: boolean;
}

/**
 * The negative side and bottom margins equal the padding of `DialogContent` (`p-5`, in aura
 * `p-6`), so the bar reaches the panel's edges. Change them together. On narrow windows the column
 * is reversed, which puts the last button on top.
 */
export const DialogFooter = ({
  showCloseButton = false,
  className,
  children,
  ...attributes
}: DialogFooterProps) => (
  <div
    ref={dialogFootRef}
    data-slot="dialog-footer"
    className={mergeClasses(
      "sticky flex flex-col-reverse gap-2 sm:flex-row sm:justify-end",
      "sleek:-bottom-5 sleek:-mx-5 sleek:-mt-2 sleek:-mb-5 sleek:bg-raised sleek:px-5 sleek:pt-2 sleek:pb-5",
      "aura:-bottom-6 aura:-mx-6 aura:-mb-6 aura:border-rule aura:border-t aura:bg-band aura:px-6 aura:py-4",
      className,
    )}
    {...attributes}
  >
    {children}
    {showCloseButton && (
      <DialogClose asChild>
        <Button variant="quiet">Close</Button>
      </DialogClose>
    )}
  </div>
);

/**
 * Radix uses this element as the accessible name of the dialog.
 */
export const DialogTitle = createStyledComponent(
  Primitive.Title,
  "dialog-title",
  "font-semibold text-ink text-section",
);
export const DialogDescription = createStyledComponent(
  Primitive.Description,
  "dialog-description",
  "text-copy text-ink-2 [&_a]:underline [&_a]:underline-offset-3",
);
