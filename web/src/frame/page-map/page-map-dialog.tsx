/*
 * Shows the page map panel in a dialog. The caller holds the open state, and both the dialog and a
 * navigation in the panel report changes through `onOpenChange`.
 */
import { useRef } from "react";
import { Dialog, DialogContent, DialogTitle } from "#ui/overlay/dialog.tsx";
import { FRAME_OVERLAY_MARK } from "#ui/overlay/overlays.ts";
import { useDialogLinkProps } from "../keyboard/focus-page.ts";
import { PageMapPanel } from "./page-map-panel.tsx";

interface PageMapProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

export function PageMap({ open, onOpenChange }: PageMapProps) {
  // Gives the open handler access to the panel's elements, so that it can find the search input.
  const panel = useRef<HTMLDivElement>(null);
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        {...FRAME_OVERLAY_MARK}
        showCloseButton={false}
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => {
          // Stops the dialog from choosing the first focus itself. Otherwise, its choice could
          // override the focus on the panel's first input.
          event.preventDefault();
          panel.current?.querySelector("input")?.focus();
        }}
        {...useDialogLinkProps()}
        className="top-[6%] block h-[min(86dvh,38rem)] w-[min(1040px,100vw-1.5rem)] translate-y-0 overflow-hidden p-0 sm:max-w-none"
      >
        <DialogTitle className="sr-only">Page map</DialogTitle>
        <PageMapPanel ref={panel} onNavigate={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  );
}
