/*
 * Checks how risk analysis data becomes findings: splitting text into a title and the rest,
 * formatting figures, merging the sections of several sources, and building findings from sections
 * and notices. The functions are called directly with plain data, and `createSection` fills in a
 * complete section, so that a test names only the fields it depends on.
 */
import { expect, test } from "vitest";
import type { RiskAnalysisSection } from "#core/api/records/research.ts";
import { findingMetrics } from "./finding-metrics.ts";
import {
  ipBrandsParam,
  mergeFindingSections,
  noticeFinding,
  sectionToFinding,
  splitFirstSentence,
} from "./findings.ts";

/**
 * The defaults describe a conclusive section with a one-sentence explanation and no indicators, so
 * its finding has an empty `why` unless a test overrides them.
 */
const createSection = (fields: Partial<RiskAnalysisSection>): RiskAnalysisSection => ({
  key: "ip",
  title: "IP complaints",
  label: "Listed",
  tone: "neutral",
  status: "ok",
  source: "keepa",
  source_label: "",
  explanation: "One sentence.",
  indicators: [],
  metrics: {},
  period_days: null,
  evidence: [],
  limitations: [],
  links: [],
  ...fields,
});

// The rows cover marks that don't end a sentence: the point in 2.5 has no space after it, and
// `Inc.` is followed by a lower-case word. In the fourth row the first line has no end mark, so
// the text stays whole although the second line has one.
test.each([
  [" It fell 2.5 times. (Twice.) More ", "It fell 2.5 times.", "(Twice.) More"],
  ["Sold by Acme Inc. since May! 3 sellers left.", "Sold by Acme Inc. since May!", "3 sellers left."],
  ["Ends the line.\n“Next”", "Ends the line.", "“Next”"],
  ["No end here\nBut here. Really", "No end here\nBut here. Really", ""],
  [null, "", ""],
])("splits off the first sentence of %j", (text, first, rest) => {
  expect(splitFirstSentence(text)).toEqual([first, rest]);
});

test("formats key figures, and skips those that have nothing to show", () => {
  const metrics = findingMetrics({
    ip_risk_index: 72.6,
    ip_risk_category: "low",
    ip_risk_window_days: 1,
    gap_days: 1234.56,
    new_seller_pct: 0,
    amazon_seen: false,
    pattern: " slow_decline ",
    top_seller_id: " ",
    detector: "v2",
  });
  // Nine metrics go in and seven come out: `detector` is hidden, and the seller ID is blank. The
  // values 0 and `false` must survive.
  expect(metrics.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    "Heuristic index: 73/100",
    "IP risk: No unusual seller exits",
    "Window: 1 day",
    "Gap days: 1,234.6 days",
    "New seller share: 0%",
    "Amazon seen: No",
    "Pattern: slow decline",
  ]);
});

test("the first conclusive section wins, or else the first one", () => {
  const merged = mergeFindingSections(
    {
      eligibility: createSection({ label: "first", status: "unknown" }),
      ip: createSection({ status: "unavailable" }),
    },
    null,
    { eligibility: createSection({ status: "unavailable" }), ip: createSection({ label: "settled" }) },
  );
  // For `ip`, the last source wins because the first is unavailable. For `eligibility` neither
  // result is conclusive, so the first stays. `ip` leads although the input names it second,
  // because the output follows `FINDING_SECTIONS`.
  expect(merged.map(({ label }) => label)).toEqual(["settled", "first"]);
});

test("converts sections and notices to findings", () => {
  const indicators = [{ code: "drop", label: "Drop", tone: "bad", explanation: "Six left." }];
  // `toMatchObject` compares only the fields named here. The section's `neutral` tone has no
  // severity of its own and becomes `unknown`, while the indicator's `bad` becomes `critical`.
  expect(
    sectionToFinding(
      createSection({
        explanation: "Few sell it. That is rare.",
        indicators,
        period_days: 365,
        source_label: "Keepa",
      }),
    ),
  ).toMatchObject({
    id: "section-ip",
    severity: "unknown",
    title: "Few sell it.",
    why: ["That is rare.", "Drop: Six left."],
    chips: [{ key: "drop", severity: "critical", detail: "Six left." }],
    source: "Past year · Keepa",
  });
  expect(sectionToFinding(createSection({}))).toMatchObject({ why: [], source: undefined });
  expect(noticeFinding("Fees are old. Ask again.")).toMatchObject({
    severity: "warning",
    why: ["Ask again."],
  });
});

test("a comma doesn't split a brand's name", () => {
  // The comma inside the first name becomes a space, the second entry is blank once its comma is
  // replaced and is dropped, and the third is trimmed.
  expect(ipBrandsParam(["Acme,Inc", " ,", " Oru "])).toBe("Acme Inc,Oru");
});
