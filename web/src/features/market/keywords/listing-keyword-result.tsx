import { Fragment, memo } from "react";
import type { KeywordCoverage, ListingFinding, ListingKeywordAnalysis } from "#core/api/records/market.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { formatInteger } from "#shared/format.ts";
import { Bullets } from "#ui/display/bullets.tsx";
import { PercentTrack } from "#ui/display/percent-track.tsx";
import { FIGURE_STYLE, LABEL_STYLE } from "#ui/display/text-styles.ts";
import { StatusText, type Tone } from "#ui/display/tone.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { QuietLine } from "#ui/status/quiet-line.tsx";
import { TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { listingItem } from "../parts/listing-item.ts";
import { MarketTable } from "../parts/market-table.tsx";
import { highlightSegments } from "./highlight.ts";

/** Memoized, because the form above it rerenders with every keystroke. */
export const ListingKeywordResult = memo(function ListingKeywordResult({
  result,
}: {
  result: ListingKeywordAnalysis;
}) {
  const { coverage, coverage_pct: percent, keywords_dropped: dropped } = result;
  return (
    <div className="grid gap-4">
      <div className="flex flex-wrap items-start gap-x-6 gap-y-3">
        <div className="flex min-w-0 flex-[1_1_20rem] items-start gap-2">
          <div className="min-w-0 flex-1">
            <h3 className="font-semibold text-ink text-subhead">{result.title || result.asin}</h3>
            <p className="text-ink-3 text-label">
              {result.brand ?? "Brand unknown"} · title {result.title_length} characters ·{" "}
              {result.bullets.length} bullet points · {formatInteger(result.keywords_analyzed)} keywords
              checked
              {dropped > 0 && ` (${formatInteger(dropped)} duplicate or blank left out)`}
            </p>
          </div>
          <SaveToFolderButton variant="plain" item={listingItem(result)} />
        </div>
        {percent != null && <CoverageFigure percent={percent} />}
      </div>
      <div className="grid items-start gap-x-6 gap-y-4 @2xl:grid-cols-2">
        <div className="grid gap-2">
          <Findings findings={result.findings} />
          {coverage.length > 0 && <CoverageTable coverage={coverage} />}
        </div>
        <ListingPreview result={result} />
      </div>
      <p className="text-ink-3 text-label">
        {result.source}. {result.note}
      </p>
    </div>
  );
});

const CoverageFigure = ({ percent }: { percent: number }) => (
  <div className="grid w-40 gap-1">
    <p className={LABEL_STYLE}>Keyword coverage</p>
    <p className={`${FIGURE_STYLE} text-stat`}>{percent}%</p>
    <PercentTrack
      percent={percent}
      fill={percent >= 80 ? "bg-positive" : percent >= 50 ? "bg-warning" : "bg-negative"}
    />
  </div>
);

const WARNING = { tone: "warn", word: "Warning" } as const;
const FINDING_LEVELS = new Map<string, { tone: Tone; word: string }>([
  ["good", { tone: "pass", word: "Good" }],
  ["warn", WARNING],
  ["issue", { tone: "fail", word: "Issue" }],
]);

const Findings = ({ findings }: { findings: ListingFinding[] }) => (
  <div>
    <PanelSubhead as="h4">Findings</PanelSubhead>
    <ul aria-label="Findings" className="text-copy">
      {findings.map(({ level, message }) => {
        const { tone, word } = FINDING_LEVELS.get(level) ?? WARNING;
        return (
          <li
            key={message}
            className="grid grid-cols-[4rem_minmax(0,1fr)] gap-2 border-rule not-first:border-t py-2"
          >
            <StatusText tone={tone}>{word}</StatusText>
            <span className="wrap-anywhere text-ink-2">{message}</span>
          </li>
        );
      })}
    </ul>
  </div>
);

const PLACES = [
  ["in_title", "Title"],
  ["in_bullets", "Bullets"],
  ["in_description", "Description"],
] as const;

const CoverageTable = ({ coverage }: { coverage: KeywordCoverage[] }) => (
  <div>
    <PanelSubhead as="h4">Keyword coverage</PanelSubhead>
    <MarketTable aria-label="Keyword coverage" density="compact">
      <TableHeader>
        <TableRow>
          <TableHead>Keyword</TableHead>
          {PLACES.map(([place, heading]) => (
            <TableHead key={place}>{heading}</TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        {coverage.map((entry) => (
          <TableRow key={entry.keyword}>
            <TableCell className="whitespace-normal">{entry.keyword}</TableCell>
            {PLACES.map(([place]) => (
              <TableCell key={place}>
                <StatusText tone={entry[place] ? "pass" : "unknown"}>
                  {entry[place] ? "Yes" : "No"}
                </StatusText>
              </TableCell>
            ))}
          </TableRow>
        ))}
      </TableBody>
    </MarketTable>
  </div>
);

function ListingPreview({ result: { title, bullets, coverage } }: { result: ListingKeywordAnalysis }) {
  const terms = coverage.map(({ keyword }) => keyword);
  const marked = (text: string) =>
    highlightSegments(text, terms).map((piece, place) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a piece is its place
      <Fragment key={place}>
        {piece.match ? <mark className="rounded-[3px] bg-accent/25 text-ink">{piece.text}</mark> : piece.text}
      </Fragment>
    ));
  return (
    <div>
      <PanelSubhead as="h4">Listing preview</PanelSubhead>
      <div className="grid gap-3 rounded-card border border-rule p-4">
        {title ? (
          <p className="font-medium text-body text-ink">{marked(title)}</p>
        ) : (
          <QuietLine>No title</QuietLine>
        )}
        {bullets.length > 0 ? (
          <Bullets className="text-copy text-ink-2" items={bullets.map(marked)} />
        ) : (
          <QuietLine>No bullet points on the listing.</QuietLine>
        )}
      </div>
      <p className="mt-2 text-ink-3 text-label">Marked: the keywords found in this text.</p>
    </div>
  );
}
