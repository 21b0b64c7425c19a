/*
 * Lets the user sync orders, payouts and FBA stock from Amazon, upload a settlement report and see
 * the latest orders. The money context decides whether a sync is possible, and if it isn't, the
 * button is disabled and the reason is shown. A successful sync invalidates the cached queries
 * that depend on this data. The upload is hidden only in a demo workspace, so it stays available
 * without a connection.
 */
import { RefreshCw } from "lucide-react";
import { toast } from "sonner";
import { affectedBy, endpoints, qk } from "#core/api/endpoints.ts";
import { Button } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { type MoneyContext, useMoneyContext } from "#ui/money/use-money-context.ts";
import { SectionPanel } from "#ui/page/section.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { LatestOrdersTable } from "./latest-orders-table.tsx";
import { SettlementReportSteps, SettlementUpload } from "./settlement-upload.tsx";

/**
 * The order decides which reason wins: a viewer without a connection is told to connect first.
 * `connected` is null while the answer is unknown, which must not count as disconnected, so
 * `false` and `null` are compared separately. Undefined means that a sync can start.
 */
function syncBlockedReason({ demo, connected, canSync }: MoneyContext): string | undefined {
  if (demo) return "The Demo Workspace uses sample data, so there is nothing to sync.";
  if (connected === false) return "Connect your Amazon account above first.";
  if (!canSync) return "Viewers can't sync. Ask an owner or admin.";
  if (connected === null) return "Checking your Amazon connection…";
}

export function AmazonDataSection() {
  const moneyContext = useMoneyContext();
  // This one value controls the button, its tooltip, and the paragraph that `aria-describedby`
  // refers to, so that ID is referenced only while the paragraph exists.
  const blockedReason = syncBlockedReason(moneyContext);
  const sync = useWrite({
    key: ["business", "sync"],
    send: () => endpoints.businessSync(),
    invalidates: [...affectedBy.stock, qk.orders(), qk.reviewsAll],
    errorMessage: "The sync failed. Try again.",
    // A sync still succeeds if the connection lacks a role, so the success toast has to say that
    // the payouts weren't updated.
    onSuccess: ({ missing_role }) =>
      toast.success("Amazon data synced", {
        description: missing_role
          ? `Orders and FBA stock are up to date. Payouts aren't, because your Amazon connection lacks the ${missing_role} role.`
          : "Orders, payouts and FBA stock are up to date.",
      }),
  });

  return (
    <SectionPanel
      plain
      id="amazon-data"
      title="Amazon data"
      description="Your orders, payouts and FBA stock. Zanquill refreshes them daily; Sync everything pulls the latest now. A settlement report can be uploaded with or without a connection."
      actions={
        <Button
          size="sm"
          variant="amazon"
          loading={sync.pending}
          disabled={sync.pending || blockedReason !== undefined}
          title={blockedReason ?? "Requests your orders, payouts and FBA stock from Amazon in one go"}
          aria-describedby={blockedReason && "amazon-data-blocked"}
          onClick={() => sync.run()}
        >
          <RefreshCw aria-hidden="true" />
          Sync everything
        </Button>
      }
    >
      <div className="grid gap-5">
        {blockedReason && (
          <p id="amazon-data-blocked" className="text-ink-3">
            {blockedReason}
          </p>
        )}
        {sync.error != null && <ErrorState dataName="your Amazon data" error={sync.error} />}
        {!moneyContext.demo && (
          <div className="grid gap-2">
            <h3 className="font-medium text-ink">Upload a settlement report</h3>
            <SettlementUpload />
            <SettlementReportSteps />
          </div>
        )}
        <div className="grid gap-2">
          <h3 className="font-medium text-ink">Latest orders</h3>
          <LatestOrdersTable limit={5} />
        </div>
      </div>
    </SectionPanel>
  );
}
