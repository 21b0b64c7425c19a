import { useId, useState } from "react";
import { toast } from "sonner";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SearchTermReportKind } from "#core/api/records/market.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { pasteAsList } from "#ui/controls/paste-as-list.ts";
import { FormField, fieldA11yProps } from "#ui/form/form-field.tsx";
import { PlainForm } from "#ui/form/plain-form.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { Panel, PanelGrid } from "#ui/page/panel.tsx";
import { splitAsins } from "../parts/typed-text.ts";
import { MOST_ASINS } from "../search-term-reports.ts";

const BODY = "flex flex-col justify-between gap-3 *:last:self-start";

export function ReportRequests() {
  const id = useId();
  const [text, setText] = useState("");
  const asins = splitAsins(text);
  const tooMany = asins.length > MOST_ASINS && `At most ${MOST_ASINS} ASINs.`;
  const request = useWrite({
    send: (asked: { kind: SearchTermReportKind; asins?: string[] }) =>
      endpoints.requestSearchTermReport(asked.kind, asked.asins),
    refreshes: [qk.searchTermReports],
    fails: "Couldn't request the report",
    onSuccess: ({ status, error }) =>
      status === "not_eligible"
        ? toast.warning("Amazon refused the report", { description: error || undefined })
        : toast.success("Report requested. Amazon usually takes a few minutes."),
  });

  return (
    <section aria-label="Request a report">
      <PanelGrid cols={2} align="rows">
        <Panel
          title="Brand Analytics search terms"
          description="Last complete week: search frequency rank and the top clicked ASINs in your categories."
          bodyClassName={BODY}
        >
          <p className="text-copy text-ink-2">
            Each request asks Amazon for one report. Amazon usually takes a few minutes.
          </p>
          <Button
            type="button"
            variant="amazon"
            loading={request.pending}
            disabled={request.pending}
            onClick={() => request.run({ kind: "search_terms" })}
          >
            Request search terms
          </Button>
        </Panel>
        <Panel
          title="Search Query Performance"
          description={`How shoppers found, clicked and bought up to ${MOST_ASINS} of your own ASINs.`}
          bodyClassName="flex flex-col"
        >
          <PlainForm className={`grow ${BODY}`}>
            <FormField label={`Your ASINs (up to ${MOST_ASINS})`} htmlFor={id} error={tooMany}>
              <Input
                {...fieldA11yProps(id, tooMany)}
                placeholder="B0…, B0…"
                onPaste={pasteAsList}
                autoComplete="off"
                spellCheck={false}
                className="font-mono"
                value={text}
                onChange={({ target }) => setText(target.value)}
              />
            </FormField>
            <Button
              type="submit"
              variant="amazon"
              disabled={request.pending || asins.length === 0 || Boolean(tooMany)}
              onClick={() => request.run({ kind: "search_query_performance", asins })}
            >
              Request Search Query Performance
            </Button>
          </PlainForm>
        </Panel>
      </PanelGrid>
    </section>
  );
}
