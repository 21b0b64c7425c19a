/*
 * Opens and shows the assistant next to other pages. The toggle flips sheetOpen in the shared
 * state and the dock reads it, so the two can be anywhere below the same provider. A wide window
 * gets a column beside the page and a narrow one gets a sheet over it, both with the same header
 * and conversation. The messages live in the provider and survive closing or switching between the
 * two, but unsent text doesn't.
 */
import { Maximize2, Sparkles, X } from "lucide-react";
import { type ComponentProps, useRef } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { Badge } from "#ui/display/badge.tsx";
import { useMediaQuery } from "#ui/hooks/use-media-query.ts";
import { useEscapeClose } from "#ui/keyboard/focus.ts";
import { FRAME_OVERLAY_MARK } from "#ui/overlay/overlays.ts";
import { Sheet, SheetContent, SheetDescription, SheetTitle } from "#ui/overlay/sheet.tsx";
import { useDialogLinkProps } from "../keyboard/focus-page.ts";
import { formatKeyCombo } from "../keyboard/keys.ts";
import { AssistantConversation } from "./assistant-conversation.tsx";
import { useAssistant } from "./assistant-state.tsx";

/**
 * Used by both the column and the sheet, so that the toggle's aria-controls fits either. They must
 * not be rendered together, or the id would appear twice.
 */
const DOCK_ID = "assistant-dock";
/** The assistant's own page shows the conversation itself, so it doesn't need the panel. */
const ASSISTANT_PATH = "/assistant";

/**
 * The limit is inclusive: 1280 pixels gives the column, 1279 the sheet.
 */
export const useWideScreen = () => useMediaQuery("(min-width: 1280px)");

interface AssistantPanelProps {
  onClose: () => void;
}

/**
 * The full page link also calls onClose. Otherwise sheetOpen would stay true, and the panel would
 * come back as soon as the user left the assistant's page.
 */
export const AssistantPanelHeader = ({ onClose }: AssistantPanelProps) => (
  <div className="flex h-12 shrink-0 items-center gap-2 border-rule border-b pr-2 pl-4">
    <h2 className="font-semibold text-ink text-section">Assistant</h2>
    <Badge className="sleek:bg-transparent sleek:px-0 sleek:text-ink-3">Read-only</Badge>
    <Button asChild variant="plain" size="icon-sm" className="ml-auto">
      <Link href={ASSISTANT_PATH} aria-label="Open full page" title="Open full page" onClick={onClose}>
        <Maximize2 aria-hidden="true" />
      </Link>
    </Button>
    <Button
      variant="plain"
      size="icon-sm"
      aria-label="Close assistant"
      title="Close assistant (Esc)"
      onClick={onClose}
    >
      <X aria-hidden="true" />
    </Button>
  </div>
);

/** Shows the assistant in its own column, so that it doesn't cover the page. */
export function AssistantSidePanel({ onClose }: AssistantPanelProps) {
  const panel = useRef<HTMLElement>(null);
  // A sheet reports its closing through onOpenChange. This column is a plain element, so Escape
  // has to be connected here.
  useEscapeClose(panel, onClose);
  return (
    <aside
      ref={panel}
      id={DOCK_ID}
      aria-label="Assistant"
      className="sticky top-(--app-header-h) h-[calc(100dvh-var(--app-header-h))] w-[420px] shrink-0 sleek:py-2 sleek:pr-2"
    >
      <div
        data-slot="inspector"
        data-docked=""
        className="flex h-full flex-col overflow-hidden bg-panel sleek:rounded-panel sleek:inset-ring sleek:inset-ring-edge aura:border-rule aura:border-l"
      >
        <AssistantPanelHeader onClose={onClose} />
        <AssistantConversation variant="sheet" autoFocus />
      </div>
    </aside>
  );
}

interface AssistantToggleProps extends ComponentProps<typeof Button> {
  /** The button's variant while the assistant is open. */
  openVariant?: ComponentProps<typeof Button>["variant"];
}

/**
 * The remaining attributes are spread last, so they replace the defaults. An onClick from the
 * caller would therefore be called instead of the toggling, not in addition to it.
 */
export function AssistantToggle({ openVariant = "plain", children, ...attributes }: AssistantToggleProps) {
  const { sheetOpen, setSheetOpen } = useAssistant();
  // Compares the whole path, so the button is only hidden on exactly this page.
  if (usePathname() === ASSISTANT_PATH) return null;
  return (
    <Button
      variant={sheetOpen ? openVariant : "plain"}
      title={`Assistant (${formatKeyCombo("mod+J")})`}
      aria-expanded={sheetOpen}
      aria-controls={DOCK_ID}
      onClick={() => setSheetOpen(!sheetOpen)}
      {...attributes}
    >
      <Sparkles aria-hidden="true" />
      {children}
    </Button>
  );
}

/** Shows the assistant beside the page, or over it if the window is narrow. */
export function AssistantDock() {
  const { sheetOpen, setSheetOpen } = useAssistant();
  const isWide = useWideScreen();
  const close = () => setSheetOpen(false);
  const linkProps = useDialogLinkProps(close);
  // This only hides the panel and leaves sheetOpen as it is, so an open panel is back on the next
  // page. The hooks above, and the one in this condition, must run before any return to keep their
  // order the same in each render.
  if (usePathname() === ASSISTANT_PATH) return null;
  // Closing unmounts the column. It isn't given linkProps, because it doesn't cover the page and
  // can stay open when the user follows a link.
  if (isWide) return sheetOpen ? <AssistantSidePanel onClose={close} /> : null;
  // The sheet stays rendered while closed and gets its state through `open`. linkProps make it
  // close when a link inside it is followed, as it would otherwise cover the new page.
  return (
    <Sheet open={sheetOpen} onOpenChange={setSheetOpen}>
      <SheetContent
        {...FRAME_OVERLAY_MARK}
        id={DOCK_ID}
        showCloseButton={false}
        {...linkProps}
        className="w-full overflow-hidden sm:max-w-lg aura:w-[calc(100%-24px)]"
      >
        <SheetTitle className="sr-only">Assistant</SheetTitle>
        <SheetDescription className="sr-only">
          Questions about your Zanquill data. Read-only.
        </SheetDescription>
        <AssistantPanelHeader onClose={close} />
        <AssistantConversation variant="sheet" autoFocus />
      </SheetContent>
    </Sheet>
  );
}
