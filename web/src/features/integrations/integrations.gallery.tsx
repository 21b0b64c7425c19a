/*
 * Shows the Amazon connection check in a gallery with a fixed report instead of a server answer.
 * The report is put in a private query client when the module loads, before the demo renders and
 * reads it.
 */
import { QueryClient, QueryClientProvider } from "@tanstack/react-query";
import { qk } from "#core/api/endpoints.ts";
import type { SpapiCheck } from "#core/api/records/integrations.ts";
import { AmazonConnectionCheck } from "./amazon-connection-check.tsx";

/**
 * Omitted options mean a required check that passed. `ok` also selects the detail text.
 */
const createCheck = (
  label: string,
  operation: string,
  role: string,
  { ok = true, required = true } = {},
) => ({
  key: operation,
  label,
  operation,
  role,
  ok,
  required,
  detail: ok ? "Amazon answered." : "Amazon refused the request: access to the requested resource is denied.",
});

/**
 * Infinite times keep the seeded report from becoming stale or being collected, so mounting the
 * demo doesn't refetch it.
 */
const queryClient = new QueryClient({
  defaultOptions: { queries: { staleTime: Infinity, gcTime: Infinity } },
});
// One required and one optional check fail, so both kinds of missing role are on show.
queryClient.setQueryData<SpapiCheck>(qk.spapiCheck, {
  report: {
    checked_at: new Date().toISOString(),
    sandbox: true,
    status: "missing_roles",
    ready: false,
    detail: "Your account is connected, but not everything can be read.",
    checks: [
      createCheck("Catalog", "getCatalogItem", "Product Listing"),
      createCheck("Finances", "listFinancialEvents", "Finance and Accounting", { ok: false }),
      createCheck("Search terms", "createReport", "Brand Analytics", { ok: false, required: false }),
    ],
    missing_roles: ["Finance and Accounting", "Brand Analytics"],
  },
});

const Demo = () => (
  <QueryClientProvider client={queryClient}>
    <AmazonConnectionCheck />
  </QueryClientProvider>
);

export default { title: "Amazon connection", order: 220, Demo };
