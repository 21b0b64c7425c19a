/*
 * Lists the first six integrations with their status and gives the share in use next to the title.
 * The title reads the query's data directly, so it simply lacks the count until the data arrives,
 * while QueryContent takes care of the list.
 */
import { IntegrationStatusChip } from "#features/integrations/integration-status.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { QueryContent } from "#ui/status/query-content.tsx";
import { HomeTile, type TileProps } from "../tile-kit.tsx";

export function DataConnectionsTile({ dashboard: { queries }, className }: TileProps) {
  const { data: allIntegrations } = queries.integrations;
  // Demo connections count as in use. With 2 connected, 1 demo and 5 others, the title says "3 of
  // 8 in use". The count covers the full list, although the tile shows no more than six entries,
  // so both numbers can exceed what is visible.
  const activeIntegrations = allIntegrations?.filter(
    ({ status }) => status === "connected" || status === "demo",
  );
  return (
    <HomeTile
      tier="plain"
      title="Data connections"
      context={allIntegrations && `${activeIntegrations?.length} of ${allIntegrations.length} in use`}
      description="The accounts and feeds this screen reads from."
      link={{ href: "/integrations", label: "Manage" }}
      className={className}
    >
      <QueryContent
        query={queries.integrations}
        dataName="your connections"
        loading={<TableSkeleton rows={2} />}
      >
        {(integrations) => (
          <ul className="grid gap-x-10 @xl:grid-cols-2 @4xl:grid-cols-3">
            {integrations.slice(0, 6).map(({ key, name, reason, status }) => (
              <li key={key} className="flex items-center justify-between gap-3 border-rule border-t py-2">
                <span title={reason ?? undefined} className="truncate">
                  {name}
                </span>
                <IntegrationStatusChip status={status} />
              </li>
            ))}
          </ul>
        )}
      </QueryContent>
    </HomeTile>
  );
}
