/*
 * Gives the frame a visible way into the command palette for those who don't use its key. It needs
 * no handler from its parent, since it takes `open` from the palette's own hook.
 */
import { Search } from "lucide-react";
import { mergeClasses } from "#ui/merge-classes.ts";
import { useCommandPalette } from "./command-palette/command-palette.tsx";
import { KeyCombo } from "./keyboard/key-combo.tsx";

interface SearchButtonProps {
  /**
   * Affects only the hint in the button; the shortcut itself doesn't depend on it.
   */
  showKey?: boolean;
  className?: string;
}

/** A button that looks like a search field, and opens the command palette. */
export const SearchButton = ({ showKey = true, className }: SearchButtonProps) => (
  <button
    type="button"
    title="Search pages and products"
    onClick={useCommandPalette().open}
    className={mergeClasses(
      "flex h-8 items-center gap-2 rounded-ctl bg-control pr-1.5 pl-2.5 text-control text-ink-3 shadow-control transition-colors hover:bg-control-hover hover:text-ink-2",
      className,
    )}
  >
    <Search aria-hidden="true" className="size-3.5 shrink-0" />
    <span className="truncate">Search or jump to…</span>
    {showKey && <KeyCombo combo="mod+K" className="ml-auto" />}
  </button>
);
