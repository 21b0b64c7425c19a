import { useQuery } from "@tanstack/react-query";
import { endpoints, qk } from "#core/api/endpoints.ts";
import { fileDate, saveCsv, useExport } from "#ui/hooks/use-export.ts";
import { useListAnswer, useListFilters } from "#ui/hooks/use-list.ts";
import { useExistingPage } from "#ui/table/use-existing-page.ts";
import { AUDIT_PAGE_SIZE, auditFilter, auditLogCsv, NO_FILTERS } from "../audit-log.ts";

export type AuditLog = ReturnType<typeof useAuditLog>;

export function useAuditLog() {
  const filters = useListFilters(NO_FILTERS);
  const { page, action, from, to } = filters.asked;
  const query = { ...auditFilter(filters.asked), limit: AUDIT_PAGE_SIZE, offset: page * AUDIT_PAGE_SIZE };
  const list = useListAnswer(filters.asked, {
    queryKey: qk.auditLogs(query),
    queryFn: () => endpoints.auditLogs(query),
  });
  const events = list.answer?.items ?? [];
  const total = list.answer?.total ?? 0;
  const pastEnd = useExistingPage({
    page,
    pageSize: AUDIT_PAGE_SIZE,
    total,
    count: events.length,
    onPage: filters.setPage,
  });

  const actions = useQuery({
    queryKey: qk.auditActions,
    queryFn: endpoints.auditActions,
    staleTime: 300_000,
  });
  const exporting = useExport({
    send: () => endpoints.exportAuditLogs(auditFilter(filters.asked)),
    name: () => `zanquill-audit-log-${fileDate()}.csv`,
    fails: "Couldn't export the audit log",
  });

  return {
    filters,
    filtered: Boolean(action || from || to),
    list,
    loading: list.loading || pastEnd,
    events,
    total,
    actions: actions.data ?? [],
    exporting,
    savePage: () =>
      saveCsv(`zanquill-audit-log-${fileDate()}-p${list.shown.page + 1}.csv`, auditLogCsv(events)),
  };
}
