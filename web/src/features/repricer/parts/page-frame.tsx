import { Settings } from "lucide-react";
import type { ReactNode } from "react";
import { LinkButton } from "#ui/link-button.tsx";
import { PageHeader } from "#ui/page-header.tsx";
import { SubNav } from "#ui/sub-nav.tsx";

const REPRICER_TABS = [
  { href: "/repricer", label: "Listings" },
  { href: "/repricer/strategies", label: "Strategies" },
  { href: "/repricer/workflows", label: "Workflows" },
  { href: "/repricer/analytics", label: "Analytics" },
];

interface RepricerPageFrameProps {
  description: string;
  status?: ReactNode;
  secondaryActions?: ReactNode;
  primaryAction?: ReactNode;
  children: ReactNode;
}

export const RepricerPageFrame = ({ secondaryActions, children, ...header }: RepricerPageFrameProps) => (
  <>
    <PageHeader
      title="Repricer"
      {...header}
      secondaryActions={
        <>
          {secondaryActions}
          <LinkButton href="/settings/repricer" variant="ghost" size="sm">
            <Settings aria-hidden="true" />
            Repricer settings
          </LinkButton>
        </>
      }
      tabs={<SubNav label="Repricer views" items={REPRICER_TABS} />}
    />
    <div className="grid gap-4">{children}</div>
  </>
);
