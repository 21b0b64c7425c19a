/*
 * Builds a panel at an edge of the window from Radix's dialog parts, which supply the open state,
 * focus handling and labelling. `Sheet` has to wrap the other parts, because they read the
 * dialog's state from its context. `SheetContent` renders the overlay and the panel in a portal,
 * and the header, body and footer are meant as its children: the panel is a scrolling flex column,
 * and their sticky and margin classes depend on that.
 */
import { X } from "lucide-react";
import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { Button } from "./button.tsx";
import { Contained } from "./contained.tsx";
import { SCRIM_CLASS } from "./dialog.tsx";
import { useDialogFocusReturn } from "./focus.ts";
import { mergeClasses } from "./merge-classes.ts";
import { keepSecondClick } from "./second-click.ts";
import { panelFoot } from "./window-foot.ts";

/**
 * Holds whether the sheet is open, either by itself or controlled through `open` and
 * `onOpenChange`.
 */
export const Sheet = Primitive.Root;

/**
 * The props come after `data-slot`, so a caller can replace the slot name.
 */
export const SheetTrigger = (props: ComponentProps<typeof Primitive.Trigger>) => (
  <Primitive.Trigger data-slot="sheet-trigger" {...props} />
);

export const SheetClose = (props: ComponentProps<typeof Primitive.Close>) => (
  <Primitive.Close data-slot="sheet-close" {...props} />
);

/**
 * Each entry pins the panel to its edge. The `starting:` offset is where the slide begins: the
 * right panel, for example, starts 6 spacing units further right and moves into place.
 */
const SIDES = {
  top: "inset-x-0 top-0 starting:-translate-y-6 aura:inset-x-3 aura:top-3",
  bottom: "inset-x-0 bottom-0 starting:translate-y-6 aura:inset-x-3 aura:bottom-3",
  left: "inset-y-0 left-0 w-3/4 starting:-translate-x-6 sm:max-w-sm aura:inset-y-3 aura:left-3",
  right:
    "inset-y-0 right-0 w-3/4 starting:translate-x-6 sm:inset-y-3 sm:right-3 sm:max-w-md sm:rounded-panel aura:inset-y-3 aura:right-3 aura:w-[calc(75%-12px)]",
};

/**
 * Full width on narrow windows, capped from the `sm` breakpoint on. `SheetContent` passes these
 * after the `SIDES` classes, which set a width of their own.
 */
export const SHEET_SIZE_CLASSES = {
  sm: "w-full aura:w-[calc(100%-24px)] sm:max-w-[560px]",
  md: "w-full aura:w-[calc(100%-24px)] sm:max-w-[720px]",
  lg: "w-full aura:w-[calc(100%-24px)] sm:max-w-[960px]",
};

interface SheetContentProps extends ComponentProps<typeof Primitive.Content> {
  side?: keyof typeof SIDES;
  /** Only for the left and the right side. */
  size?: keyof typeof SHEET_SIZE_CLASSES;
  showCloseButton?: boolean;
}

/** A dialog that slides in from an edge of the window. */
export function SheetContent({
  side = "right",
  size,
  showCloseButton = true,
  onOpenAutoFocus,
  onCloseAutoFocus,
  className,
  children,
  ...attributes
}: SheetContentProps) {
  // Takes the caller's two focus callbacks out of the props and hands them to the hook. The
  // resulting handlers are spread last on the panel, so nothing in `attributes` can replace them.
  // `onClickCapture` is different: it stands before `attributes`, so a caller's own handler would
  // replace `keepSecondClick`.
  const focusHandlers = useDialogFocusReturn(onOpenAutoFocus, onCloseAutoFocus);
  // Sizes only set a width. The top and bottom panels stretch between both side edges, so `size`
  // has no effect there.
  const isUpright = side === "left" || side === "right";
  return (
    <Primitive.Portal>
      <Primitive.Overlay data-slot="sheet-overlay" className={SCRIM_CLASS} />
      <Primitive.Content
        data-slot="sheet-content"
        data-side={side}
        className={mergeClasses(
          "fixed z-50 flex flex-col overflow-y-auto bg-raised text-copy text-ink shadow-pop inset-ring inset-ring-float-edge outline-none aura:rounded-[16px]",
          "transition-[opacity,translate] duration-200 ease-out starting:opacity-0",
          SIDES[side],
          isUpright && size && SHEET_SIZE_CLASSES[size],
          className,
        )}
        onClickCapture={keepSecondClick}
        {...attributes}
        {...focusHandlers}
      >
        <Contained thing="these details">{children}</Contained>
        {showCloseButton && (
          // Last for the keyboard, but at the top, and there it stays while a long sheet scrolls.
          <div className="sticky top-0 z-2 order-first">
            <SheetClose asChild>
              <Button
                variant="plain"
                size="icon-sm"
                className="absolute top-3 right-3 aura:top-4 aura:right-4 aura:size-6"
              >
                <X aria-hidden="true" />
                <span className="sr-only">Close</span>
              </Button>
            </SheetClose>
          </div>
        )}
      </Primitive.Content>
    </Primitive.Portal>
  );
}

/**
 * Stays at the top while the sheet scrolls. The right padding leaves room for the close button,
 * whose higher z-index keeps it above this header.
 */
export const SheetHeader = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    data-slot="sheet-header"
    className={mergeClasses(
      "sticky top-0 z-1 flex flex-col gap-0.5 border-rule border-b bg-raised py-3.5 pr-14 pl-5 aura:py-4 aura:pl-6",
      className,
    )}
    {...attributes}
  />
);

/**
 * Has no scrolling of its own, because the whole panel scrolls. That is what lets the header and
 * footer stick.
 */
export const SheetBody = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    data-slot="sheet-body"
    className={mergeClasses("grid grid-cols-1 gap-5 p-5 aura:p-6", className)}
    {...attributes}
  />
);

/**
 * `mt-auto` pushes the footer to the bottom of a short sheet, and `sticky` keeps it in sight in a
 * long one.
 */
export const SheetFooter = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    ref={panelFoot}
    data-slot="sheet-footer"
    className={mergeClasses(
      "sticky bottom-0 z-1 mt-auto flex flex-wrap justify-end gap-2 border-rule border-t bg-raised px-5 py-3 aura:px-6 aura:py-4",
      className,
    )}
    {...attributes}
  />
);

/**
 * Radix uses this title as the dialog's accessible name, so a sheet needs one even if it is
 * visually hidden.
 */
export const SheetTitle = ({ className, ...attributes }: ComponentProps<typeof Primitive.Title>) => (
  <Primitive.Title
    data-slot="sheet-title"
    className={mergeClasses("font-semibold text-section", className)}
    {...attributes}
  />
);

/**
 * Radix links this text to the dialog as its accessible description.
 */
export const SheetDescription = ({
  className,
  ...attributes
}: ComponentProps<typeof Primitive.Description>) => (
  <Primitive.Description
    data-slot="sheet-description"
    className={mergeClasses("text-copy text-ink-2", className)}
    {...attributes}
  />
);
