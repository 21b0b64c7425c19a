import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { Button } from "../controls/button.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { dialogFoot } from "../page/window-foot.ts";
import { slotted } from "../slotted.tsx";
import { Contained } from "../status/contained.tsx";
import { CornerClose, ModalContent } from "./modal-content.tsx";

export const Dialog = Primitive.Root;

export const DialogTrigger = slotted(Primitive.Trigger, "dialog-trigger");
export const DialogClose = slotted(Primitive.Close, "dialog-close");

interface DialogContentProps extends ComponentProps<typeof Primitive.Content> {
  size?: "sm" | "md";
  showCloseButton?: boolean;
}

const WIDTH = { sm: "sm:max-w-[440px]", md: "sm:max-w-[560px]" };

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
      <Contained thing="this dialog">{children}</Contained>
      {showCloseButton && (
        <DialogClose asChild>
          <CornerClose className="top-4 aura:top-5" />
        </DialogClose>
      )}
    </ModalContent>
  );
}

export const DialogHeader = slotted("div", "dialog-header", "flex flex-col gap-1.5 pr-8");

interface DialogFooterProps extends ComponentProps<"div"> {
  showCloseButton?: boolean;
}

export const DialogFooter = ({
  showCloseButton = false,
  className,
  children,
  ...attributes
}: DialogFooterProps) => (
  <div
    ref={dialogFoot}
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

export const DialogTitle = slotted(Primitive.Title, "dialog-title", "font-semibold text-ink text-section");
export const DialogDescription = slotted(
  Primitive.Description,
  "dialog-description",
  "text-copy text-ink-2 [&_a]:underline [&_a]:underline-offset-3",
);
