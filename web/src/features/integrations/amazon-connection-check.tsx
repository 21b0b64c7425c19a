/*
 * Shows the last report on the Amazon connection and lets the user run a new check. A query loads
 * the stored report, and the button sends a write whose response updates the same cached query, so
 * both paths render through `data`. The panel shows the report's detail, a table of the checked
 * operations and the missing roles, and leaves out the parts that are empty.
 */
import { useQuery } from "@tanstack/react-query";
import { ShieldCheck } from "lucide-react";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SpapiCheckReport } from "#core/api/records/integrations.ts";
import { formatRelativeTime } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { TimeDependentText } from "#ui/display/relative-time.tsx";
import { StatusText } from "#ui/display/tone.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel, PanelBody, PanelHeader } from "#ui/page/panel.tsx";
import { PlaneNote } from "#ui/product/data-plane.tsx";
import { MutedText } from "#ui/status/muted-text.tsx";
import {
  Table,
  TableBody,
  TableCaption,
  TableCell,
  TableHead,
  TableHeader,
  TableRow,
} from "#ui/table/table.tsx";

/**
 * The list and its entries can both be null, so both levels are unwrapped to get the type of one
 * real entry.
 */
type Check = NonNullable<NonNullable<SpapiCheckReport["checks"]>[number]>;

/**
 * Without `checked_at`, the text says when the first check will run. A sandbox report reads, for
 * example, "Last checked just now · sandbox (test data)".
 */
const describeLastCheck = (report?: SpapiCheckReport | null) =>
  report?.checked_at
    ? `Last checked ${formatRelativeTime(report.checked_at)}${report.sandbox ? " · sandbox (test data)" : ""}`
    : "Runs on its own after you connect your seller account.";

/** Shows which Amazon operations work with the roles that the seller has granted. */
export function AmazonConnectionCheck() {
  const { data, isError } = useQuery({
    queryKey: qk.spapiCheck,
    // The arrow function keeps the query context, which TanStack Query passes to `queryFn`, from
    // reaching the endpoint as an argument.
    queryFn: () => endpoints.spapiCheck(),
    retry: false,
  });
  const check = useWrite({
    key: qk.spapiCheck,
    send: () => endpoints.runSpapiCheck(),
    updatesQuery: qk.spapiCheck,
    // A request that succeeds can still return a report with failed checks, so the message depends
    // on `ready`.
    successMessage: ({ report }) => (report?.ready ? "Amazon connection works" : "Some Amazon checks failed"),
    errorMessage: "Couldn't run the check",
  });
  // Hides the whole panel if the report can't be loaded. This has to stay below the hooks, because
  // React needs them to run in the same order on every render.
  if (isError) return null;

  const report = data?.report;
  // Empty until the report has loaded, which leaves out the table. Null entries are removed
  // because `CheckTable` reads fields from every entry.
  const checks = report?.checks?.filter((entry) => entry !== null) ?? [];
  const missingRoles = report?.missing_roles ?? [];
  return (
    <Panel aria-labelledby="spapi-check" className="gap-3 pb-3 aura:pb-4">
      <div className="flex flex-col sleek:flex-col-reverse">
        <PanelHeader
          as="h3"
          id="spapi-check"
          title="Amazon connection check"
          description={<TimeDependentText getText={() => describeLastCheck(report)} />}
          className="sleek:pt-1.5"
          actions={
            <Button
              variant="amazon"
              size="sm"
              loading={check.pending}
              disabled={check.pending}
              onClick={() => check.run()}
            >
              <ShieldCheck aria-hidden="true" />
              Check connection
            </Button>
          }
        />
        <PlaneNote plane="amazon" essential className="px-panel pt-3 aura:pt-1.5">
          Runs SP-API requests with your seller authorization when you click
        </PlaneNote>
      </div>
      {report?.detail && report.status !== "ready" && (
        <p className="px-panel text-copy text-ink-2">{report.detail}</p>
      )}
      {checks.length > 0 && (
        <PanelBody flush>
          <CheckTable checks={checks} />
        </PanelBody>
      )}
      {missingRoles.length > 0 && (
        <p className="px-panel text-copy text-ink-2">
          <StatusText tone="warn">Roles missing.</StatusText> Request these roles for your app in Developer
          Central, then check again:{" "}
          <strong className="font-medium text-ink">{missingRoles.join(", ")}</strong>
        </p>
      )}
    </Panel>
  );
}

/**
 * `required` matters only if the check didn't pass: an optional operation is then shown as not
 * available instead of failed.
 */
function CheckStatus({ ok, required }: Pick<Check, "ok" | "required">) {
  if (ok) return <StatusText tone="pass">Works</StatusText>;
  return required ? (
    <StatusText tone="fail">Failed</StatusText>
  ) : (
    <StatusText tone="unknown">Not available</StatusText>
  );
}

/**
 * The report's `key` values become React keys, so they must be unique within one report.
 */
const CheckTable = ({ checks }: { checks: Check[] }) => (
  <Table className="[&_td]:h-auto! [&_td]:py-2.5! [&_td]:align-top [&_td:not(:first-child)]:whitespace-normal">
    <TableCaption className="sr-only">Amazon operations checked</TableCaption>
    <TableHeader>
      <TableRow>
        <TableHead resizable={false}>Status</TableHead>
        <TableHead>Check</TableHead>
        <TableHead>Operation and role</TableHead>
        <TableHead resizable={false}>Result</TableHead>
      </TableRow>
    </TableHeader>
    <TableBody>
      {checks.map(({ key, label, required, ok, operation, role, detail }) => (
        <TableRow key={key}>
          <TableCell>
            <CheckStatus ok={ok} required={required} />
          </TableCell>
          <TableCell>
            {label}
            {!required && <MutedText> (optional)</MutedText>}
          </TableCell>
          <TableCell className="text-ink-2">
            {operation} · role {role}
          </TableCell>
          <TableCell className={ok ? "text-ink-3" : "font-medium text-negative"}>{detail}</TableCell>
        </TableRow>
      ))}
    </TableBody>
  </Table>
);
