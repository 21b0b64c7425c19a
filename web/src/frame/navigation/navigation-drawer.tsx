import type { ReactNode } from "react";
import { FRAME_OVERLAY_MARK } from "#ui/overlay/overlays.ts";
import { Sheet, SheetContent, SheetTitle } from "#ui/overlay/sheet.tsx";
import { useLinksToPages } from "../keyboard/focus-page.ts";
import { focusTabStop } from "../keyboard/use-roving-focus.ts";

interface NavigationDrawerProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  children: ReactNode;
}

/** Holds the sidebar where the window has no room for one. */
export const NavigationDrawer = ({ open, onOpenChange, children }: NavigationDrawerProps) => (
  <Sheet open={open} onOpenChange={onOpenChange}>
    <SheetContent
      {...FRAME_OVERLAY_MARK}
      side="left"
      showCloseButton={false}
      aria-describedby={undefined}
      onOpenAutoFocus={(event) => {
        event.preventDefault();
        focusTabStop(event.currentTarget as HTMLElement);
      }}
      {...useLinksToPages()}
      className="w-72 max-w-[calc(100vw-3rem)] overflow-hidden bg-rail"
    >
      <SheetTitle className="sr-only">Navigation</SheetTitle>
      {children}
    </SheetContent>
  </Sheet>
);
