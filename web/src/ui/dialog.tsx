/*
 * Wraps the dialog parts of Radix with the app's classes and `data-slot` markers. The root holds
 * the open state and passes it through context, so the trigger, the close buttons and the content
 * must be rendered inside `Dialog`. `DialogContent` brings its own portal and scrim, and the
 * header, footer, title and description go into it as children. Some spacing in the header and
 * footer depends on the layout of `DialogContent`.
 */
import { X } from "lucide-react";
import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { Button } from "./button.tsx";
import { Contained } from "./contained.tsx";
import { useDialogFocusReturn } from "./focus.ts";
import { mergeClasses } from "./merge-classes.ts";
import { keepSecondClick } from "./second-click.ts";

export { focusOrMain, mainElement, useDialogFocusReturn, useEscapeClose } from "./focus.ts";

/** What lies between a modal surface and the page. */
export const SCRIM_CLASS = "ui-scrim fixed inset-0 z-50 transition-opacity duration-150 starting:opacity-0";

/**
 * Used as it is, because the root renders no element that could take a class or a `data-slot`.
 */
export const Dialog = Primitive.Root;

export const DialogTrigger = (props: ComponentProps<typeof Primitive.Trigger>) => (
  <Primitive.Trigger data-slot="dialog-trigger" {...props} />
);

export const DialogClose = (props: ComponentProps<typeof Primitive.Close>) => (
  <Primitive.Close data-slot="dialog-close" {...props} />
);

interface DialogContentProps extends ComponentProps<typeof Primitive.Content> {
  size?: "sm" | "md";
  showCloseButton?: boolean;
}

/**
 * These limits start at the `sm` breakpoint. Below it the dialog fills the window except for 2rem,
 * so a window of 400px gives a dialog of 368px at the default root font size.
 */
const WIDTH = { sm: "sm:max-w-[440px]", md: "sm:max-w-[560px]" };

export function DialogContent({
  size,
  showCloseButton = true,
  onOpenAutoFocus,
  onCloseAutoFocus,
  className,
  children,
  ...attributes
}: DialogContentProps) {
  // The caller's two focus handlers go into the hook rather than onto the element, because
  // `focusHandlers` is spread last and replaces attributes of the same name. `onClickCapture`
  // comes before `attributes`, so a caller that passes its own replaces `keepSecondClick`.
  const focusHandlers = useDialogFocusReturn(onOpenAutoFocus, onCloseAutoFocus);
  return (
    <Primitive.Portal>
      <Primitive.Overlay data-slot="dialog-overlay" className={SCRIM_CLASS} />
      <Primitive.Content
        data-slot="dialog-content"
        className={mergeClasses(
          "fixed top-1/2 left-1/2 z-50 grid max-h-[calc(100dvh-4rem)] w-[calc(100vw-2rem)] -translate-1/2 gap-4 overflow-y-auto",
          "rounded-dialog bg-raised p-5 text-copy text-ink shadow-pop inset-ring inset-ring-float-edge outline-none aura:gap-5 aura:p-6",
          "transition-[opacity,scale] duration-150 ease-out starting:scale-[0.97] starting:opacity-0",
          size ? WIDTH[size] : "sm:max-w-lg",
          className,
        )}
        onClickCapture={keepSecondClick}
        {...attributes}
        {...focusHandlers}
      >
        <Contained thing="this dialog">{children}</Contained>
        {showCloseButton && (
          <DialogClose asChild>
            <Button variant="plain" size="icon-sm" className="absolute top-3 right-3 aura:top-4 aura:right-4">
              <X aria-hidden="true" />
              <span className="sr-only">Close</span>
            </Button>
          </DialogClose>
        )}
      </Primitive.Content>
    </Primitive.Portal>
  );
}

/**
 * The right padding keeps a long title from running under the close button in the corner of
 * `DialogContent`.
 */
export const DialogHeader = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    data-slot="dialog-header"
    className={mergeClasses("flex flex-col gap-1.5 pr-8", className)}
    {...attributes}
  />
);

interface DialogFooterProps extends ComponentProps<"div"> {
  /**
   * Off by default, unlike the option of the same name in `DialogContent`, which shows the button
   * in the corner.
   */
  showCloseButton?: boolean;
}

/**
 * The last child is at the right end in a row, but at the top on narrow screens, where the column
 * is reversed. The negative margins in the aura layout cancel the `aura:p-6` of `DialogContent`,
 * so that the band reaches its edges. Change both together.
 */
export const DialogFooter = ({
  showCloseButton = false,
  className,
  children,
  ...attributes
}: DialogFooterProps) => (
  <div
    data-slot="dialog-footer"
    className={mergeClasses(
      "flex flex-col-reverse gap-2 sm:flex-row sm:justify-end",
      "aura:-mx-6 aura:-mb-6 aura:border-rule aura:border-t aura:bg-band aura:px-6 aura:py-4",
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
 * Radix gives this element the id that the content names in `aria-labelledby`, so it becomes the
 * accessible name of the dialog.
 */
export const DialogTitle = ({ className, ...attributes }: ComponentProps<typeof Primitive.Title>) => (
  <Primitive.Title
    data-slot="dialog-title"
    className={mergeClasses("font-semibold text-ink text-section", className)}
    {...attributes}
  />
);

export const DialogDescription = ({
  className,
  ...attributes
}: ComponentProps<typeof Primitive.Description>) => (
  <Primitive.Description
    data-slot="dialog-description"
    className={mergeClasses("text-copy text-ink-2 [&_a]:underline [&_a]:underline-offset-3", className)}
    {...attributes}
  />
);
