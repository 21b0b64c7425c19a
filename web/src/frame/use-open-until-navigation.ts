import { useState } from "react";
import { usePathname } from "#core/page/router-hooks.ts";

/** State for something that closes when the user opens another page. */
export function useOpenUntilNavigation(): [isOpen: boolean, setOpen: (open: boolean) => void] {
  const path = usePathname();
  const [openPath, setOpenPath] = useState<string | null>(null);
  // Close it for good, or it would open again when the user comes back.
  if (openPath !== null && openPath !== path) setOpenPath(null);
  return [openPath === path, (open) => setOpenPath(open ? path : null)];
}
