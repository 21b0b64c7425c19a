/*
 * Gives the repricer pages the same title, tabs and settings link, with the page's own content
 * below. Header props that aren't handled here, such as `description` and `primaryAction`, are
 * passed straight to `PageHeader`.
 */
import { Settings } from "lucide-react";
import type { ReactNode } from "react";
import { LinkButton } from "#ui/controls/link-button.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { SubNav } from "#ui/page/sub-nav.tsx";

const REPRICER_TABS = [
  { href: "/repricer", label: "Listings" },
  { href: "/repricer/strategies", label: "Strategies" },
  { href: "/repricer/workflows", label: "Workflows" },
  { href: "/repricer/analytics", label: "Analytics" },
];

interface RepricerPageFrameProps {
  description: string;
  status?: ReactNode;
  /** Shown at the end of the row of tabs. */
  note?: ReactNode;
  /**
   * Placed before the settings link, which is present on each page.
   */
  secondaryActions?: ReactNode;
  primaryAction?: ReactNode;
  children: ReactNode;
}

/**
 * `secondaryActions` and `note` are taken out of the rest props because they are combined with the
 * frame's own elements. A narrow page hides the settings link's text visually but keeps it for
 * screen readers.
 */
export const RepricerPageFrame = ({
  secondaryActions,
  note,
  children,
  ...header
}: RepricerPageFrameProps) => (
  <>
    <PageHeader
      title="Repricer"
      {...header}
      secondaryActions={
        <>
          {secondaryActions}
          <LinkButton href="/settings/repricer" variant="ghost" title="Repricer settings">
            <Settings aria-hidden="true" />
            <span className="@max-3xl/main:sr-only">Repricer settings</span>
          </LinkButton>
        </>
      }
      tabs={<SubNav label="Repricer views" items={REPRICER_TABS} note={note} />}
    />
    <div className="grid gap-4">{children}</div>
  </>
);
