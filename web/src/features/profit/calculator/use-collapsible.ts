import { useState } from "react";

/**
 * Whether a part of the form is open. A part that needs attention opens automatically, and stays open once it's fixed.
 */
export function useCollapsible(isInitiallyOpen: boolean, needsAttention: boolean) {
  const [isOpen, setOpen] = useState(isInitiallyOpen);
  if (needsAttention && !isOpen) setOpen(true);
  return [isOpen, () => setOpen(!isOpen)] as const;
}
