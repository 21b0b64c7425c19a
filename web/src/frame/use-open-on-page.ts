import { useState } from "react";
import { usePathname } from "#core/page/router-hooks.ts";

/** State for something that closes when the user opens another page. */
export function useOpenOnPage(): [isOpen: boolean, setOpen: (open: boolean) => void] {
  const path = usePathname();
  const [openedAt, setOpenedAt] = useState<string | null>(null);
  // Close it for good, or it would open again when the user comes back.
  if (openedAt !== null && openedAt !== path) setOpenedAt(null);
  return [openedAt === path, (open) => setOpenedAt(open ? path : null)];
}
