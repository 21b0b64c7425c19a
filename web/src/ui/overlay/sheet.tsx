/*
 * Builds a modal panel at an edge of the window from the same Radix Dialog parts that `Dialog`
 * uses. `SheetContent` chooses the classes for the side and the size, and `ModalContent` adds the
 * portal, the overlay and the focus handling. The panel is a flex column that scrolls as a whole,
 * in which the header, the footer and the close button are sticky.
 */
import { Dialog as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { createStyledComponent } from "../create-styled-component.tsx";
import { mergeClasses } from "../merge-classes.ts";
import { panelFootRef } from "../page/window-foot.ts";
import { RetryErrorBoundary } from "../status/retry-error-boundary.tsx";
import { CornerCloseButton, ModalContent } from "./modal-content.tsx";

export const Sheet = Primitive.Root;

export const SheetTrigger = createStyledComponent(Primitive.Trigger, "sheet-trigger");
export const SheetClose = createStyledComponent(Primitive.Close, "sheet-close");

/**
 * Each entry fixes the sheet to its edge and sets where it starts to slide in. For example,
 * `starting:translate-x-6` starts 1.5rem further right. This relies on the `translate` transition
 * in `SheetContent`.
 */
const SIDE_CLASSES = {
  top: "inset-x-0 top-0 starting:-translate-y-6 aura:inset-x-3 aura:top-3",
  bottom: "inset-x-0 bottom-0 starting:translate-y-6 aura:inset-x-3 aura:bottom-3",
  left: "inset-y-0 left-0 w-3/4 starting:-translate-x-6 sm:max-w-sm aura:inset-y-3 aura:left-3",
  right:
    "inset-y-0 right-0 w-3/4 starting:translate-x-6 sm:inset-y-3 sm:right-3 sm:max-w-md sm:rounded-panel aura:inset-y-3 aura:right-3 aura:w-[calc(75%-12px)]",
};

/**
 * In aura, a sheet keeps a gap of 12px to the window, so the full width is reduced by 24px for
 * both sides.
 */
export const SHEET_SIZE_CLASSES = {
  sm: "w-full aura:w-[calc(100%-24px)] sm:max-w-[560px]",
  md: "w-full aura:w-[calc(100%-24px)] sm:max-w-[720px]",
  lg: "w-full aura:w-[calc(100%-24px)] sm:max-w-[960px]",
};

interface SheetContentProps extends ComponentProps<typeof Primitive.Content> {
  side?: keyof typeof SIDE_CLASSES;
  /** Only for sheets on the left or right. */
  size?: keyof typeof SHEET_SIZE_CLASSES;
  showCloseButton?: boolean;
}

/** A dialog that slides in from an edge of the window. */
export function SheetContent({
  side = "right",
  size,
  showCloseButton = true,
  className,
  children,
  ...attributes
}: SheetContentProps) {
  // Sheets at the top or bottom stretch between the left and right edges. A maximum width would
  // stop them short of one edge, so `size` is ignored for them.
  const isVertical = side === "left" || side === "right";
  return (
    <ModalContent
      kind="sheet"
      data-side={side}
      className={mergeClasses(
        "flex flex-col aura:rounded-[16px]",
        "transition-[opacity,translate] duration-200",
        SIDE_CLASSES[side],
        isVertical && size && SHEET_SIZE_CLASSES[size],
        className,
      )}
      {...attributes}
    >
      <RetryErrorBoundary contentName="these details">{children}</RetryErrorBoundary>
      {showCloseButton && (
        // The close button is last in the tab order, but shown at the top. It stays there while a long sheet scrolls.
        <div className="sticky top-0 z-2 order-first">
          <SheetClose asChild>
            <CornerCloseButton className="aura:size-6" />
          </SheetClose>
        </div>
      )}
    </ModalContent>
  );
}

/**
 * `z-1` keeps the header above the scrolling content but below the close button, whose wrapper has
 * `z-2`. The wide right padding keeps the text clear of that button.
 */
export const SheetHeader = createStyledComponent(
  "div",
  "sheet-header",
  "sticky top-0 z-1 flex flex-col gap-0.5 border-rule border-b bg-raised py-3.5 pr-14 pl-5 aura:py-4 aura:pl-6",
);

/** The buttons in a sheet's header, level with the close button. */
export const SheetActions = createStyledComponent("div", "sheet-actions", "-mt-0.5 flex gap-2 self-start");

export const SheetBody = createStyledComponent("div", "sheet-body", "grid grid-cols-1 gap-5 p-5 aura:p-6");

/**
 * In a short sheet, `mt-auto` pushes the footer down to the bottom edge, which needs the flex
 * column of `SheetContent`. In a long one, `sticky` keeps it in view.
 */
export const SheetFooter = ({ className, ...attributes }: ComponentProps<"div">) => (
  <div
    ref={panelFootRef}
    data-slot="sheet-footer"
    className={mergeClasses(
      "sticky bottom-0 z-1 mt-auto flex flex-wrap justify-end gap-2 border-rule border-t bg-raised px-5 py-3 aura:px-6 aura:py-4",
      className,
    )}
    {...attributes}
  />
);

/**
 * Radix uses this element as the accessible name of the sheet.
 */
export const SheetTitle = createStyledComponent(Primitive.Title, "sheet-title", "font-semibold text-section");
export const SheetDescription = createStyledComponent(
  Primitive.Description,
  "sheet-description",
  "text-copy text-ink-2",
);
