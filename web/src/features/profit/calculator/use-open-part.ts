import { useState } from "react";

/** Whether a part of the form is open. One that needs attention opens, and stays so while it is mended. */
export function useOpenPart(startsOpen: boolean, needsAttention: boolean) {
  const [isOpen, setOpen] = useState(startsOpen);
  if (needsAttention && !isOpen) setOpen(true);
  return [isOpen, () => setOpen(!isOpen)] as const;
}
