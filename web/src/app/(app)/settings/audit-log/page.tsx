export { AuditLogPage as default } from "#features/settings/audit-log/audit-log-page.tsx";
