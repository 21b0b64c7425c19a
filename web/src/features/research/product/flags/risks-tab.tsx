/*
 * Shows the product flags as a controlled list inside a panel. The id of the open line and its
 * setter come from `tabs`, so the tab keeps no state of its own and a line can be opened from
 * outside it. Two keys get content of their own: "eligibility" gets the eligibility detail, and
 * "ip" gets the patterns found in marketplace history.
 */
import type { ProductEligibility } from "#core/api/records/research.ts";
import { IpRiskPanel } from "#features/ip-risk/ip-risk-panel.tsx";
import type { IpRiskCheck } from "#features/ip-risk/use-ip-risk-check.ts";
import { Panel } from "#ui/page/panel.tsx";
import type { ProductTabsState } from "../tabs/use-product-tabs.ts";
import { EligibilityDetail } from "./eligibility-detail.tsx";
import type { ProductFlag } from "./flag-model.ts";
import { FlagCountsLine } from "./flag-status.tsx";
import { FlagsList } from "./flags-list.tsx";

interface RisksTabProps {
  flags: readonly ProductFlag[];
  eligibility: ProductEligibility;
  /** The check that the page has already started. */
  ipRiskCheck: IpRiskCheck;
  tabs: ProductTabsState;
}

/**
 * For other keys both render callbacks return `false`, so those lines get nothing extra from here.
 * The IP panel takes its ASIN from `eligibility`, and it is handed the check already under way.
 */
export const RisksTab = ({ flags, eligibility, ipRiskCheck, tabs }: RisksTabProps) => (
  <Panel
    title="Eligibility & risks"
    headingAs="h3"
    description="One line per check, worst first; open a line for the reasons, evidence and limits."
    actions={<FlagCountsLine flags={flags} />}
    flush
  >
    <FlagsList
      flags={flags}
      openId={tabs.openFlag}
      onOpenChange={tabs.setOpenFlag}
      renderDetails={(key) => key === "eligibility" && <EligibilityDetail eligibility={eligibility} />}
      renderExtra={(key) =>
        key === "ip" && (
          <div className="mt-1 border-rule border-t pt-4">
            <h4 className="font-semibold text-ink text-subhead">Patterns in marketplace history</h4>
            <p className="mb-3 text-ink-3 text-label">
              Seller-count drops and rapid fluctuation in Keepa's history, with what they do and don't show.
              Separate from the reported-complaints list above.
            </p>
            <IpRiskPanel asin={eligibility.asin} pageCheck={ipRiskCheck} />
          </div>
        )
      }
    />
  </Panel>
);
