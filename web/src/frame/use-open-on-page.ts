import { useState } from "react";
import { usePathname } from "#core/page/router-hooks.ts";

/** Whether something is open that belongs to the page it was opened on: going elsewhere closes it. */
export function useOpenOnPage(): [isOpen: boolean, setOpen: (open: boolean) => void] {
  const path = usePathname();
  const [openedAt, setOpenedAt] = useState<string | null>(null);
  // Otherwise coming back would open it again.
  if (openedAt !== null && openedAt !== path) setOpenedAt(null);
  return [openedAt === path, (open) => setOpenedAt(open ? path : null)];
}
