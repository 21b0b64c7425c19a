/*
 * Lays out one sticky row: the title and caption, the caller's actions, the previous and next
 * buttons, a link to the full page and a close button. Everything after the title is optional and
 * appears only if its prop is passed. The icon buttons share `IconButton`, which turns a missing
 * handler into a disabled button. The header itself listens to no keys; it only names them in its
 * tooltips.
 */
import { ChevronLeft, ChevronRight, ExternalLink, X } from "lucide-react";
import type { ReactNode } from "react";
import { Button } from "../controls/button.tsx";
import { Link } from "../controls/link.tsx";
import { mergeClasses } from "../merge-classes.ts";

interface DetailHeaderProps {
  title: ReactNode;
  /** A second line under the title. */
  caption?: ReactNode;
  actions?: ReactNode;
  /**
   * If either `onPrev` or `onNext` is set, both buttons are drawn, and the one without a handler
   * is disabled. Leaving out `onPrev` on the first row therefore keeps the "next" button in place.
   * Without both, the pair disappears.
   */
  onPrev?: () => void;
  onNext?: () => void;
  /** The URL of the row's full page. */
  fullPageHref?: string;
  onClose?: () => void;
  className?: string;
}

/** The header of a panel with the details of a row. The panel must handle the keys that the tooltips mention. */
export const DetailHeader = ({
  title,
  caption,
  actions,
  onPrev,
  onNext,
  fullPageHref,
  onClose,
  className,
}: DetailHeaderProps) => (
  <div
    data-slot="inspector-header"
    className={mergeClasses(
      "@container sticky top-0 z-1 flex items-center gap-2 border-rule border-b bg-panel py-2.5 pr-2.5 pl-panel aura:py-3.5 aura:pr-4",
      className,
    )}
  >
    <div className="min-w-0 flex-1">
      <h2 className="truncate font-semibold text-ink text-section">{title}</h2>
      {caption && <div className="truncate text-ink-3 text-label">{caption}</div>}
    </div>
    {actions}
    {(onPrev || onNext) && (
      <div className="flex items-center">
        <IconButton label="Previous row" tooltip="Previous ([)" onClick={onPrev}>
          <ChevronLeft aria-hidden="true" />
        </IconButton>
        <IconButton label="Next row" tooltip="Next (])" onClick={onNext}>
          <ChevronRight aria-hidden="true" />
        </IconButton>
      </div>
    )}
    {fullPageHref && (
      <Button asChild variant="ghost" size="sm">
        <Link href={fullPageHref} title="Open full page">
          <span className="@max-sm:sr-only">Open full page</span>
          <ExternalLink aria-hidden="true" />
        </Link>
      </Button>
    )}
    {onClose && (
      <IconButton label="Close detail panel" tooltip="Close (Esc)" onClick={onClose}>
        <X aria-hidden="true" />
      </IconButton>
    )}
  </div>
);

/**
 * `label` is the accessible name of a button that shows only an icon, while `tooltip` also
 * mentions the key.
 */
interface IconButtonProps {
  label: string;
  tooltip: string;
  onClick?: () => void;
  children: ReactNode;
}

/**
 * The handler is called without arguments, so a function with optional parameters never receives
 * the click event by accident.
 */
const IconButton = ({ label, tooltip, onClick, children }: IconButtonProps) => (
  <Button
    type="button"
    variant="ghost"
    size="icon-sm"
    aria-label={label}
    title={tooltip}
    disabled={!onClick}
    onClick={() => onClick?.()}
  >
    {children}
  </Button>
);
