import { type ReactNode, useEffect, useEffectEvent } from "react";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";
import { FRAME_OVERLAY_MARK } from "#ui/overlay/overlays.ts";
import { Sheet, SheetContent, SheetTitle } from "#ui/overlay/sheet.tsx";
import { useDialogLinkProps } from "../keyboard/focus-page.ts";
import { focusTabStop } from "../keyboard/use-roving-focus.ts";

interface NavigationDrawerProps {
  open: boolean;
  /** The window width from which the sidebar is always visible and the drawer isn't needed. */
  breakpoint: string;
  onOpenChange: (open: boolean) => void;
  children: ReactNode;
}

/** Shows the sidebar in a drawer if the window is too narrow for it. */
export function NavigationDrawer({ open, breakpoint, onOpenChange, children }: NavigationDrawerProps) {
  const hasSidebar = useMediaQuery(`(min-width: ${breakpoint})`);
  const close = useEffectEvent(() => onOpenChange(false));
  useEffect(() => {
    if (hasSidebar) close();
  }, [hasSidebar]);
  return (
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
        {...useDialogLinkProps()}
        className="w-72 max-w-[calc(100vw-3rem)] overflow-hidden bg-rail"
      >
        <SheetTitle className="sr-only">Navigation</SheetTitle>
        {children}
      </SheetContent>
    </Sheet>
  );
}
