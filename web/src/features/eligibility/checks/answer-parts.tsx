/** Shared by the eligibility cells of product tables and the inventory. */
import { ExternalLink } from "lucide-react";
import type { ComponentProps } from "react";
import { dotted, formatDateTime } from "#shared/format.ts";
import { BareButton } from "#ui/controls/bare-button.tsx";
import { openExternalLink } from "#ui/external.ts";

export const ANSWER_BLOCK = "grid min-w-0 justify-items-start gap-0.5 whitespace-normal";

export const ANSWER_LINK =
  "inline-flex items-center gap-1 whitespace-nowrap rounded-tag text-accent-text text-label underline-offset-3 hover:underline disabled:opacity-45 [&_svg]:size-3";

/**
 * Joins the reason and the time of the check. An empty time drops the "Checked" part as well, and
 * an empty result becomes undefined, so no blank title attribute is rendered.
 */
export function answerTooltip(reason?: string | null, checkedAt?: string | null): string | undefined {
  const time = formatDateTime(checkedAt);
  return dotted(reason, time && `Checked ${time}`) || undefined;
}

/**
 * Text beyond two lines is cut off on screen, so long reasons need a tooltip to be readable in
 * full.
 */
export const AnswerReason = ({ children }: { children: string }) => (
  <span className="line-clamp-2 max-w-[44ch] text-ink-3 text-label">{children}</span>
);

/** A button inside a table row. Clicking it doesn't open the row. */
export const AnswerButton = ({ onClick, ...attributes }: ComponentProps<"button">) => (
  <BareButton
    className={ANSWER_LINK}
    onClick={(event) => {
      // Runs before the caller's handler, so the click stays out of the row even if no handler was
      // passed or the handler throws.
      event.stopPropagation();
      onClick?.(event);
    }}
    {...attributes}
  />
);

export const RequestApprovalButton = ({ url, title }: { url: string; title: string }) => (
  <AnswerButton title={title} onClick={() => openExternalLink(url)}>
    Request approval
    <ExternalLink aria-hidden="true" />
  </AnswerButton>
);
