import { useRef } from "react";
import { Dialog, DialogContent, DialogTitle } from "#ui/dialog.tsx";
import { focusPage } from "../focus-page.ts";
import { PageMapPanel } from "./page-map-panel.tsx";

interface PageMapDialogProps {
  open: boolean;
  onOpenChange(open: boolean): void;
}

export function PageMapDialog({ open, onOpenChange }: PageMapDialogProps) {
  const panel = useRef<HTMLDivElement>(null);
  const hasNavigated = useRef(false);
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        showCloseButton={false}
        aria-describedby={undefined}
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          hasNavigated.current = false;
          panel.current?.querySelector("input")?.focus();
        }}
        onCloseAutoFocus={(event) => hasNavigated.current && focusPage(event)}
        className="top-[6%] block h-[min(86dvh,38rem)] w-[min(1040px,100vw-1.5rem)] translate-y-0 overflow-hidden p-0 sm:max-w-none"
      >
        <DialogTitle className="sr-only">Page map</DialogTitle>
        <PageMapPanel
          ref={panel}
          onClose={() => onOpenChange(false)}
          onNavigate={() => {
            hasNavigated.current = true;
            onOpenChange(false);
          }}
        />
      </DialogContent>
    </Dialog>
  );
}
