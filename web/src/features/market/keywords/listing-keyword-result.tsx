/*
 * Presents one finished keyword analysis: the listing's key facts, the coverage figure, the
 * findings, a table of where each keyword occurs, and a preview of the title and bullet points
 * with the keywords marked. Everything derives from the single result passed in, and nothing here
 * loads or changes the analysis. Findings, table rows and the preview take their parts of that
 * result, and the preview reuses the keywords of the coverage entries as its search terms.
 */
import { Fragment, memo } from "react";
import type { KeywordCoverage, ListingFinding, ListingKeywordAnalysis } from "#core/api/records/market.ts";
import { SaveToFolderButton } from "#features/sourcing/save-to-folder.tsx";
import { formatInteger } from "#shared/format.ts";
import { BulletList } from "#ui/display/bullet-list.tsx";
import { PercentTrack } from "#ui/display/percent-track.tsx";
import { FIGURE_STYLE, LABEL_STYLE } from "#ui/display/text-styles.ts";
import { StatusText, type Tone } from "#ui/display/tone.tsx";
import { PanelSubhead } from "#ui/page/panel.tsx";
import { MutedParagraph } from "#ui/status/muted-text.tsx";
import { TableBody, TableCell, TableHead, TableHeader, TableRow } from "#ui/table/table.tsx";
import { toSavedListing } from "../parts/listing-item.ts";
import { MarketTable } from "../parts/market-table.tsx";
import { highlightSegments } from "./highlight.ts";

/** Memoized, because the form above it rerenders with every keystroke. */
export const ListingKeywordResult = memo(function ListingKeywordResult({
  result,
}: {
  /**
   * The memo compares this by reference, so the parent must pass the same object until there is a
   * new analysis. A copy made on each render would defeat it.
   */
  result: ListingKeywordAnalysis;
}) {
  // The percentage can be absent, and then the figure is left out. The check is against null
  // rather than for truthiness, so a coverage of 0 is still shown.
  const { coverage, coverage_pct: percent, keywords_dropped: droppedCount } = result;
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
              {droppedCount > 0 && ` (${formatInteger(droppedCount)} duplicate or blank left out)`}
            </p>
          </div>
          <SaveToFolderButton variant="plain" item={toSavedListing(result)} />
        </div>
        {percent != null && <CoverageFigure percent={percent} />}
      </div>
      <div className="grid items-start gap-x-6 gap-y-4 @2xl:grid-cols-2">
        <div className="grid gap-2">
          <FindingList findings={result.findings} />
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

/**
 * Both limits belong to the better color: 80 is positive, 79 and 50 are warnings, and 49 is
 * negative.
 */
function getCoverageColor(percent: number): string {
  if (percent >= 80) return "bg-positive";
  return percent >= 50 ? "bg-warning" : "bg-negative";
}

/**
 * The number and the bar show the same percentage, and only the bar's color depends on how high it
 * is.
 */
const CoverageFigure = ({ percent }: { percent: number }) => (
  <div className="grid w-40 gap-1">
    <p className={LABEL_STYLE}>Keyword coverage</p>
    <p className={`${FIGURE_STYLE} text-stat`}>{percent}%</p>
    <PercentTrack percent={percent} fillClassName={getCoverageColor(percent)} />
  </div>
);

/**
 * Shared by the "warn" level and by levels that the map doesn't know.
 */
const WARNING = { tone: "warn", label: "Warning" } as const;
/**
 * Keyed by plain strings, so that a level outside these three can be looked up too and simply
 * gives undefined.
 */
const FINDING_LEVELS = new Map<string, { tone: Tone; label: string }>([
  ["good", { tone: "pass", label: "Good" }],
  ["warn", WARNING],
  ["issue", { tone: "fail", label: "Issue" }],
]);

/**
 * The message serves as the React key, so the messages within one analysis need to differ.
 */
const FindingList = ({ findings }: { findings: ListingFinding[] }) => (
  <div>
    <PanelSubhead as="h4">Findings</PanelSubhead>
    <ul aria-label="Findings" className="text-copy">
      {findings.map(({ level, message }) => {
        // Without the fallback, an unknown level would make the destructuring throw and the whole
        // result fail to render.
        const { tone, label } = FINDING_LEVELS.get(level) ?? WARNING;
        return (
          <li
            key={message}
            className="grid grid-cols-[4rem_minmax(0,1fr)] gap-2 border-rule not-first:border-t py-2"
          >
            <StatusText tone={tone}>{label}</StatusText>
            <span className="wrap-anywhere text-ink-2">{message}</span>
          </li>
        );
      })}
    </ul>
  </div>
);

/**
 * Drives both the headings and the cells, so a column added or moved here stays aligned in the
 * table. The const assertion keeps the field names as literal types, which lets them index a
 * coverage entry.
 */
const COVERAGE_FIELDS = [
  ["in_title", "Title"],
  ["in_bullets", "Bullets"],
  ["in_description", "Description"],
] as const;

/**
 * Has one row per keyword, with the keyword as its key. A place without the keyword gets the
 * neutral "unknown" tone with "No" rather than the failing one, since a keyword needn't occur
 * everywhere.
 */
const CoverageTable = ({ coverage }: { coverage: KeywordCoverage[] }) => (
  <div>
    <PanelSubhead as="h4">Keyword coverage</PanelSubhead>
    <MarketTable aria-label="Keyword coverage" density="compact">
      <TableHeader>
        <TableRow>
          <TableHead>Keyword</TableHead>
          {COVERAGE_FIELDS.map(([field, heading]) => (
            <TableHead key={field}>{heading}</TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        {coverage.map((entry) => (
          <TableRow key={entry.keyword}>
            <TableCell className="whitespace-normal">{entry.keyword}</TableCell>
            {COVERAGE_FIELDS.map(([field]) => (
              <TableCell key={field}>
                <StatusText tone={entry[field] ? "pass" : "unknown"}>
                  {entry[field] ? "Yes" : "No"}
                </StatusText>
              </TableCell>
            ))}
          </TableRow>
        ))}
      </TableBody>
    </MarketTable>
  </div>
);

/**
 * The marks come from searching the text here, not from the coverage flags, so all analyzed
 * keywords are passed as terms whether they were found or not. Case is ignored and the longer of
 * two overlapping keywords wins: with "steel" and "steel spatula", the title "Steel Spatula and
 * steel" gets two marks. One-character keywords are never marked.
 */
function ListingPreview({ result: { title, bullets, coverage } }: { result: ListingKeywordAnalysis }) {
  const terms = coverage.map(({ keyword }) => keyword);
  // Returns React nodes instead of an HTML string, so the listing's text is escaped like other
  // text. It is also passed directly to the bullets' map, whose extra index argument it ignores.
  const highlightKeywords = (text: string) =>
    highlightSegments(text, terms).map((piece, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: a piece is its place
      <Fragment key={index}>
        {piece.match ? <mark className="rounded-[3px] bg-accent/25 text-ink">{piece.text}</mark> : piece.text}
      </Fragment>
    ));
  return (
    <div>
      <PanelSubhead as="h4">Listing preview</PanelSubhead>
      <div className="grid gap-3 rounded-card border border-rule p-4">
        {title ? (
          <p className="font-medium text-body text-ink">{highlightKeywords(title)}</p>
        ) : (
          <MutedParagraph>No title</MutedParagraph>
        )}
        {bullets.length > 0 ? (
          <BulletList className="text-copy text-ink-2" items={bullets.map(highlightKeywords)} />
        ) : (
          <MutedParagraph>No bullet points on the listing.</MutedParagraph>
        )}
      </div>
      <p className="mt-2 text-ink-3 text-label">Marked: the keywords found in this text.</p>
    </div>
  );
}
