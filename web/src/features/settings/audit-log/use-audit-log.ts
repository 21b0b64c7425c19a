/*
 * Joins the filters, the loaded page of events, the known actions and the two CSV downloads into
 * one object for the audit log page. The debounced filters drive both the list request and the
 * full export, so typing or clicking quickly doesn't send a request for each change.
 */
import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { getFileDate, saveCsv, useExport } from "#ui/hooks/use-export.ts";
import { useListFilters, useListQuery } from "#ui/hooks/use-list.ts";
import { useLastPageFallback } from "#ui/table/use-last-page-fallback.ts";
import { AUDIT_PAGE_SIZE, auditLogCsv, NO_FILTERS, toAuditLogFilter } from "../audit-log.ts";

export type AuditLog = ReturnType<typeof useAuditLog>;

export function useAuditLog() {
  const filters = useListFilters(NO_FILTERS);
  const { page, action, from, to } = filters.debouncedValues;
  const query = {
    ...toAuditLogFilter(filters.debouncedValues),
    limit: AUDIT_PAGE_SIZE,
    offset: page * AUDIT_PAGE_SIZE,
  };
  const list = useListQuery(filters.debouncedValues, {
    queryKey: qk.auditLogs(query),
    queryFn: () => endpoints.auditLogs(query),
  });
  const events = list.data?.items ?? [];
  const total = list.data?.total ?? 0;
  // Counts as loading in the result, so a page past the end doesn't pass for an empty log.
  const isPastEnd = useLastPageFallback({
    page,
    pageSize: AUDIT_PAGE_SIZE,
    total,
    rowCount: events.length,
    onPage: filters.setPage,
  });

  // Fresh for 300,000 ms, or five minutes. If this request fails, the list of actions is just
  // empty.
  const actions = useQuery({
    queryKey: qk.auditActions,
    queryFn: endpoints.auditActions,
    staleTime: 300_000,
  });
  const csvExport = useExport({
    send: () => endpoints.exportAuditLogs(toAuditLogFilter(filters.debouncedValues)),
    getFileName: () => `zanquill-audit-log-${getFileDate()}.csv`,
    errorMessage: "Couldn't export the audit log",
  });

  return {
    filters,
    isFiltered: Boolean(action || from || to),
    list,
    isLoading: list.loading || isPastEnd,
    events,
    total,
    actions: actions.data ?? [],
    csvExport,
    // Sends no request, as it writes the loaded rows. Page 0 is saved as `p1`.
    downloadPage: () =>
      saveCsv(`zanquill-audit-log-${getFileDate()}-p${list.shownFilters.page + 1}.csv`, auditLogCsv(events)),
  };
}
