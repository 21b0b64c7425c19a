/*
 * Shows a key or a combination as a key cap, with the text that formatKeyCombo gives for the
 * user's platform. A passed className is merged after the shared style.
 */
import { mergeClasses } from "#ui/merge-classes.ts";
import { formatKeyCombo } from "./keys.ts";

export const KEY_CAP_STYLE =
  "whitespace-nowrap rounded-[4px] px-1.5 py-0.5 font-medium font-sans text-caption text-ink-3 leading-none inset-ring inset-ring-line";

interface KeyComboProps {
  combo: string;
  className?: string;
}

export const KeyCombo = ({ combo, className }: KeyComboProps) => (
  <kbd className={mergeClasses(KEY_CAP_STYLE, className)}>{formatKeyCombo(combo)}</kbd>
);
