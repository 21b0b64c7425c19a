/*
 * Puts the Keepa token page together from the budgets, the usage and the cost estimates. The panel
 * owns the status query and hands the budgets a callback that repeats it with the token bucket
 * included. The usage section loads its own data, so it is there even if the status fails, while
 * the cost estimates appear only with a status.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { keepaApi, keepaKeys } from "#core/api/operations/keepa.ts";
import { Disclosure } from "#ui/controls/disclosure.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { ErrorState } from "#ui/status/states.tsx";
import { PlainTable } from "#ui/table/plain-table.tsx";
import { SettingsFrame } from "../settings-frame.tsx";
import { SettingsSection } from "../settings-section.tsx";
import { KeepaBudgets } from "./budgets.tsx";
import { formatKey } from "./keepa-tokens.ts";
import { UsageSection } from "./usage-section.tsx";

export const KeepaTokensPage = () => (
  <SettingsFrame sheet>
    <KeepaTokensPanel />
  </SettingsFrame>
);

function KeepaTokensPanel() {
  // Goes from false to true at the first check and stays there while the panel is mounted. As part
  // of the query key, it keeps the two kinds of status apart in the cache.
  const [isBucketRequested, setBucketRequested] = useState(false);
  const {
    data: status,
    error,
    refetch,
  } = useQuery({
    queryKey: [...keepaKeys.status, isBucketRequested],
    // After the first check the argument stays true, so each `refetch` asks for the bucket again.
    queryFn: () => keepaApi.status(isBucketRequested),
  });
  // The first check changes the query's key, so React Query fetches the status by itself.
  const checkBucket = () => (isBucketRequested ? refetch() : setBucketRequested(true));
  // The status is tested before the error, so if a repeated check fails, the last budgets stay on
  // screen.
  return (
    <>
      <SettingsSection
        id="kt-budgets"
        title="Today's Keepa token budgets"
        description="What each kind of Keepa work may spend today, and how much of it is used."
        actions={<span className="text-ink-3 text-label">Reset at 00:00 UTC</span>}
      >
        {status ? (
          <KeepaBudgets status={status} onCheckBucket={checkBucket} />
        ) : error ? (
          <ErrorState dataName="the token budgets" error={error} onRetry={refetch} />
        ) : (
          <TableSkeleton rows={2} />
        )}
      </SettingsSection>
      <UsageSection />
      {status && <CostEstimates costs={status.token_costs} />}
    </>
  );
}

/**
 * A key such as "product_search" would be shown as "Product Search": `formatKey` replaces the
 * underscore and CSS capitalizes the words.
 */
const CostEstimates = ({ costs }: { costs: Record<string, number> }) => (
  <Disclosure summary="Keepa token cost estimates" className="border-rule border-t pt-5">
    <p className="max-w-[72ch] text-copy text-ink-2">
      From Keepa's published costs. The actual charge is what Keepa reports for each call and is what your
      usage shows.
    </p>
    <div className="max-w-md">
      <PlainTable
        caption="Keepa token cost estimates"
        density="compact"
        rows={Object.entries(costs)}
        columns={[
          { header: "Request", cell: ([request]) => formatKey(request), className: "capitalize" },
          { header: "Tokens", numeric: true, cell: ([, tokens]) => tokens },
        ]}
      />
    </div>
  </Disclosure>
);
