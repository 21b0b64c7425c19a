/*
 * Lists the report's sections as buttons that scroll to a heading and focus it. The IDs have to
 * match those the sections give their headings.
 */
import type { RefObject } from "react";
import { LABEL_STYLE } from "#ui/display/text-styles.ts";

/** The sections, by the IDs of their headings. */
const IP_RISK_REPORT_SECTIONS = Object.entries({
  "ipr-confidence": "Confidence",
  "ipr-indicators": "Events explained",
  "ipr-trend": "Seller count",
  "ipr-events": "Events",
  "ipr-moments": "Flagged moments",
  "ipr-sellers": "Participation",
  "ipr-buybox": "Buy Box",
  "ipr-brand": "Brand",
  "ipr-external": "Complaints list",
  "ipr-limits": "Limitations",
});

export function IpRiskSectionNav({
  root,
  hasMoments,
}: {
  root: RefObject<HTMLElement | null>;
  /**
   * False hides the "Flagged moments" button, which would otherwise have no events to lead to.
   */
  hasMoments: boolean;
}) {
  function goToSection(id: string) {
    // The search is limited to the report's own scroll area. If no heading has this ID, the
    // optional calls below do nothing.
    const heading = root.current?.querySelector<HTMLElement>(`#${id}`);
    // Scrolls to the whole section, not the heading, so that its top border and scroll margin stay
    // visible.
    heading?.closest("section")?.scrollIntoView({ block: "start" });
    heading?.focus({ preventScroll: true });
  }

  return (
    <nav aria-label="Sections" className="@max-2xl:hidden">
      <ul className="sticky top-4 -ml-2 grid gap-px">
        <li className={`${LABEL_STYLE} px-2 pb-1`}>Sections</li>
        {IP_RISK_REPORT_SECTIONS.filter(([id]) => hasMoments || id !== "ipr-moments").map(([id, label]) => (
          <li key={id}>
            <button
              type="button"
              onClick={() => goToSection(id)}
              className="h-7 w-full rounded-ctl px-2 text-left text-control text-ink-2 outline-focus hover:bg-hover hover:text-ink focus-visible:outline-2"
            >
              {label}
            </button>
          </li>
        ))}
      </ul>
    </nav>
  );
}
