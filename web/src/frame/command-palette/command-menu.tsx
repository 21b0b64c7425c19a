/*
 * Wraps the parts of the cmdk library in the frame's styles. CommandDialog supplies just the
 * window, so its caller has to put a CommandMenu inside; the field, the list and the entries must
 * sit within that menu, because cmdk shares the query and the selection through it. The wrappers
 * pass other attributes on to the library.
 */
import { Command } from "cmdk";
import { Check, Search } from "lucide-react";
import type { ComponentProps } from "react";
import { createStyledComponent } from "#ui/create-styled-component.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import { Dialog, DialogContent, DialogDescription, DialogTitle } from "#ui/overlay/dialog.tsx";
import { FRAME_OVERLAY_MARK } from "#ui/overlay/overlays.ts";
import { KEY_CAP_STYLE } from "../keyboard/key-combo.tsx";

/** A search field with a list. The arrow keys move through the list while the user types. */
export const CommandMenu = ({ className, ...attributes }: ComponentProps<typeof Command>) => (
  <Command
    data-slot="command"
    // Turn off the library's Vim shortcuts, because the frame uses Ctrl+J and Ctrl+K.
    vimBindings={false}
    className={mergeClasses("flex min-h-0 flex-col outline-none", className)}
    {...attributes}
  />
);

/**
 * The props of Dialog go to the dialog itself, and the three picked here go to its content.
 */
interface CommandDialogProps
  extends ComponentProps<typeof Dialog>,
    Pick<ComponentProps<typeof DialogContent>, "showCloseButton" | "onCloseAutoFocus" | "className"> {
  title?: string;
  description?: string;
}

/**
 * The title and the description are visually hidden, but they give the dialog its name and
 * description for screen readers. The fixed top offset with translate-y-0 keeps the upper edge in
 * place while the list below grows and shrinks with the query.
 */
export const CommandDialog = ({
  title = "Command palette",
  description = "Search for a command to run",
  showCloseButton = false,
  onCloseAutoFocus,
  className,
  children,
  ...dialogProps
}: CommandDialogProps) => (
  <Dialog {...dialogProps}>
    <DialogContent
      {...FRAME_OVERLAY_MARK}
      showCloseButton={showCloseButton}
      onCloseAutoFocus={onCloseAutoFocus}
      className={mergeClasses(
        "top-[14%] flex translate-y-0 flex-col gap-0 overflow-hidden p-0 aura:gap-0 aura:p-0",
        className,
      )}
    >
      <DialogTitle className="sr-only">{title}</DialogTitle>
      <DialogDescription className="sr-only">{description}</DialogDescription>
      {children}
    </DialogContent>
  </Dialog>
);

/**
 * className and the other attributes go to the input, not to the wrapper, which draws the icon and
 * the line below.
 */
export const CommandInput = ({ className, ...attributes }: ComponentProps<typeof Command.Input>) => (
  <div
    data-slot="command-input-wrapper"
    className="flex h-12 shrink-0 items-center gap-3 border-rule border-b px-4 aura:h-14 aura:px-5"
  >
    <Search aria-hidden="true" className="size-4 shrink-0 text-ink-3 aura:size-4.5" />
    <Command.Input
      data-slot="command-input"
      className={mergeClasses(
        "h-full min-w-0 flex-1 bg-transparent text-body outline-none placeholder:text-ink-3 aura:text-lead",
        className,
      )}
      {...attributes}
    />
  </div>
);

/**
 * The height stops at the smaller limit: with a root font size of 16px, 34rem is 544px, so a
 * window 900px high gives 544px, while one 700px high gives 448px. The scroll padding equals the
 * list's own padding, so an entry reached with the arrow keys doesn't stick to the edge.
 */
export const CommandList = createStyledComponent(
  Command.List,
  "command-list",
  "max-h-[min(64vh,34rem)] scroll-py-1.5 overflow-y-auto overscroll-contain p-1.5 outline-none aura:scroll-py-2 aura:p-2",
);

/**
 * cmdk renders this when no entry matches the query.
 */
export const CommandEmpty = createStyledComponent(
  Command.Empty,
  "command-empty",
  "px-3 py-8 text-center text-copy text-ink-2",
);

/**
 * cmdk creates the heading element itself, so it has to be styled from here through its
 * cmdk-group-heading attribute.
 */
export const CommandGroup = createStyledComponent(
  Command.Group,
  "command-group",
  "not-first:mt-2 **:[[cmdk-group-heading]]:px-2.5 aura:**:[[cmdk-group-heading]]:px-3 **:[[cmdk-group-heading]]:py-1.5 **:[[cmdk-group-heading]]:font-medium **:[[cmdk-group-heading]]:text-ink-3 **:[[cmdk-group-heading]]:text-meta",
  "sleek:**:[[cmdk-group-heading]]:uppercase sleek:**:[[cmdk-group-heading]]:tracking-[0.05em]",
);

/**
 * In cmdk, data-selected marks the entry that the arrow keys or the pointer have reached, not one
 * that is switched on. For the latter, the caller sets data-checked="true", without which the
 * check mark stays hidden.
 */
export const CommandItem = ({ className, children, ...attributes }: ComponentProps<typeof Command.Item>) => (
  <Command.Item
    data-slot="command-item"
    className={mergeClasses(
      "group/item flex h-8 cursor-default select-none items-center gap-2.5 rounded-ctl px-2.5 text-control aura:h-10 aura:px-3 aura:text-body",
      "data-[disabled=true]:pointer-events-none data-[selected=true]:bg-hover data-[disabled=true]:opacity-45",
      "[&>svg]:size-4 [&>svg]:shrink-0 [&>svg]:text-ink-3",
      className,
    )}
    {...attributes}
  >
    {children}
    <Check
      aria-hidden="true"
      className="ml-auto hidden group-data-[checked=true]/item:block group-has-[[data-slot=command-shortcut]]/item:hidden"
    />
  </Command.Item>
);

/**
 * A class on the check mark in CommandItem looks for this slot name, so the two must change
 * together.
 */
export const CommandShortcut = createStyledComponent(
  "span",
  "command-shortcut",
  KEY_CAP_STYLE,
  "ml-auto shrink-0",
);
