import { useState } from "react";

/**
 * Whether a part of the form is open. A part that needs attention opens automatically, and stays open once it's fixed.
 */
export function useOpenPart(startsOpen: boolean, needsAttention: boolean) {
  const [isOpen, setOpen] = useState(startsOpen);
  if (needsAttention && !isOpen) setOpen(true);
  return [isOpen, () => setOpen(!isOpen)] as const;
}
