/** Shared by the eligibility cells of product tables and the inventory. */
import { ExternalLink } from "lucide-react";
import type { ComponentProps } from "react";
import { formatDateTime, joinWithDots } from "#shared/format.ts";
import { BareButton } from "#ui/controls/bare-button.tsx";
import { openExternalLink } from "#ui/external.ts";

export const CELL_CLASS = "grid min-w-0 justify-items-start gap-0.5 whitespace-normal";

export const CELL_LINK_CLASS =
  "inline-flex items-center gap-1 whitespace-nowrap rounded-tag text-accent-text text-label underline-offset-3 hover:underline disabled:opacity-45 [&_svg]:size-3";

/**
 * The "Checked" part appears only if there is a time to show. When neither part has text, the
 * empty string is turned into undefined, so the title attribute is left out.
 */
export function formatCellTooltip(reason?: string | null, checkedAt?: string | null): string | undefined {
  const time = formatDateTime(checkedAt);
  return joinWithDots(reason, time && `Checked ${time}`) || undefined;
}

/**
 * Clamped to two lines by CSS only: the full text stays in the page.
 */
export const ReasonText = ({ children }: { children: string }) => (
  <span className="line-clamp-2 max-w-[44ch] text-ink-3 text-label">{children}</span>
);

/** A button inside a table row. Clicking it doesn't open the row. */
export const RowButton = ({ onClick, ...attributes }: ComponentProps<"button">) => (
  <BareButton
    className={CELL_LINK_CLASS}
    onClick={(event) => {
      event.stopPropagation();
      // onClick was taken out of the attributes, so the spread below can't replace this wrapper. A
      // className among them would replace the link styles, though.
      onClick?.(event);
    }}
    {...attributes}
  />
);

/**
 * Uses RowButton, so opening the approval page doesn't also open the row.
 */
export const RequestApprovalButton = ({ url, title }: { url: string; title: string }) => (
  <RowButton title={title} onClick={() => openExternalLink(url)}>
    Request approval
    <ExternalLink aria-hidden="true" />
  </RowButton>
);
