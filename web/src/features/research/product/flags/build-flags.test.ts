/*
 * Checks how the findings of an analysis become flags with a status, a fact and a place in the
 * list. The helpers build partial findings, so a row names just the fields that matter to it. The
 * first two tables look at a single flag, the sorting test at the whole list, and the last two
 * tables call the text functions directly.
 */
import { expect, test } from "vitest";
import type { IpRiskAssessment } from "#core/api/records/ip-risk.ts";
import type { RiskAnalysisSection, RiskFlag } from "#core/api/records/research.ts";
import type { IpRiskCheckState } from "#features/ip-risk/use-ip-risk-check.ts";
import { buildProductFlags, type Findings } from "./build-flags.ts";
import { sectionFactText } from "./flag-facts.ts";
import { flagCounts } from "./flag-model.ts";
import { reportedComplaintsLine } from "./ip-lines.ts";

/**
 * Starts from an eligible 3-pack. The spread replaces whole top-level keys, so findings with their
 * own `catalog` lose the pack quantity.
 */
const buildFlags = (findings: Partial<Findings>, ip?: IpRiskCheckState) =>
  buildProductFlags(
    { eligibility: { status: "eligible" }, catalog: { package_quantity: 3 }, ...findings },
    ip,
  );
/**
 * The status is fixed at `info`, so a different status in the expected flag comes from the value
 * or the detail.
 */
const createCheck = (id: string, value: string, detail = "") => ({
  checks: [{ id, status: "info", value, detail, link: null }],
});
/**
 * The default message has two sentences, which shows that the fact takes the first: "Of
 * lone_seller. More." becomes "Of lone_seller."
 */
const createRiskFlags = (...flags: [string, RiskFlag["severity"], string?][]) => ({
  risk_flags: flags.map(([code, severity, message = `Of ${code}. More.`]) => ({ code, severity, message })),
});
/**
 * The cast lets a row leave out fields that a full section has.
 */
const createSection = (fields: Partial<RiskAnalysisSection>) =>
  ({ key: "ip", label: "Watched", tone: "info", ...fields }) as RiskAnalysisSection;
const createReadyState = (assessment: object): IpRiskCheckState => ({
  kind: "ready",
  assessment: assessment as IpRiskAssessment,
  isRefreshing: false,
});

// Each row has the findings, the id of the flag and the fields to expect. In the fees row, message
// A arrives twice but is listed once, and the critical finding makes the flag bad. The two hazmat
// rows hold the same pair of codes in opposite order, and the code that comes first decides the
// status.
test.each<[Partial<Findings>, string, object]>([
  [
    { eligibility: { status: "restricted" }, ...createRiskFlags(["eligibility_unknown", "info"]) },
    "eligibility",
    { status: "bad", fact: "Restricted", details: [] },
  ],
  [createCheck("eligibility", "Approval required"), "eligibility", { fact: "Approval needed" }],
  [
    createCheck("dangerous_goods", "Declared unknown"),
    "dangerous_goods",
    { status: "unknown", fact: "Unknown" },
  ],
  [
    createCheck("dangerous_goods", "Storage regulated, Declared unknown"),
    "dangerous_goods",
    {
      status: "bad",
      fact: "Storage regulated",
      details: [expect.stringContaining(": Storage regulated. FBA")],
    },
  ],
  [
    createCheck("dangerous_goods", "GHS", "supplier_declared_dg_hz_regulation"),
    "dangerous_goods",
    { status: "warn", fact: "GHS" },
  ],
  [
    createRiskFlags(
      ["sample_fees", "info", "A"],
      ["fees_unknown", "critical", "B"],
      ["sample_fees", "warning", "A"],
    ),
    "fees",
    { status: "bad", fact: "Unavailable", details: ["A", "B"] },
  ],
  [
    createRiskFlags(["hazmat", "info", "A"], ["hazmat_unknown", "critical"]),
    "hazmat",
    { status: "info", details: ["A"] },
  ],
  [
    createRiskFlags(["hazmat_unknown", "critical"], ["hazmat", "info"]),
    "hazmat",
    { status: "unknown", fact: "Unknown" },
  ],
  [createRiskFlags(["multipack", "info"]), "multipack", { fact: "3-pack" }],
  [
    {
      ...createRiskFlags(["lone_seller", "warning"]),
      risk_analysis: {
        private_label: createSection({
          key: "private_label",
          indicators: [{ code: "lone_seller", label: "", tone: "", explanation: "" }],
        }),
      },
    },
    "private_label",
    { status: "warn", fact: "Of lone_seller." },
  ],
  [
    { brand_complaints: { status: "listed", tone: "bad", label: "Listed.", note: "" } },
    "ip",
    { status: "unknown", fact: "Reported complaints · Not checked", ip: { complaints: { text: "Listed" } } },
  ],
])("turns %j into a flag", (findings, id, flag) => {
  // Fields that the row doesn't name are ignored, but arrays must match in full, so `details: []`
  // demands an empty list. A missing flag fails the match too.
  expect(buildFlags(findings).find((it) => it.id === id)).toMatchObject(flag);
});

// Combines the tone of the section with the state of the separate check. The categories elevated
// and high both raise the flag to bad, while low leaves the section's warning as it is.
test.each<[RiskAnalysisSection["tone"], IpRiskCheckState, string]>([
  ["info", { kind: "loading" }, "unknown: Checking…"],
  [
    "info",
    createReadyState({ findings: { seller_exit: { level: "strong" } } }),
    "warn: Strong seller-exit anomaly (unverified)",
  ],
  ["bad", createReadyState({ category: "elevated" }), "bad: Watched · Strong anomaly"],
  ["warn", createReadyState({ category: "high" }), "bad: Watched · Strong anomaly"],
  ["warn", createReadyState({ category: "low" }), "warn: Watched"],
])("combines an IP section of tone %s with %j", (tone, check, expected) => {
  const flag = buildFlags({ risk_analysis: { ip: createSection({ tone }) } }, check).find(
    ({ id }) => id === "ip",
  );
  // Joins both fields so that one comparison covers them. A missing flag gives "undefined:
  // undefined" and fails.
  expect(`${flag?.status}: ${flag?.fact}`).toBe(expected);
});

test("sorts flags by severity, then in a fixed order, then as received", () => {
  // `size` leads as the one critical finding. Among the four warnings, `private_label` and `fees`
  // have fixed places, while `z` and `a` keep the order they came in, which isn't alphabetical.
  // The clear eligibility flag comes from the defaults of `buildFlags` and goes last.
  const flags = buildFlags(
    createRiskFlags(
      ["z", "warning"],
      ["a", "warning"],
      ["fees_unknown", "warning"],
      ["private_label", "warning"],
      ["size", "critical"],
    ),
  );
  expect(flags.map(({ id }) => id)).toEqual(["size", "private_label", "fees", "z", "a", "eligibility"]);
  // The six flags split into one critical, four warnings and the one clear flag.
  expect(flagCounts(flags).map(({ text }) => text)).toEqual(["1 problem", "4 to check", "1 clear"]);
});

test.each([
  ["Private label likely.", "Likely"],
  ["Strong Amazon Presence", "Strong Amazon presence"],
  ["Private Label", "Private label"],
  ["Insufficient historical data.", "Not enough history"],
])("shortens the verdict %s to %s", (label, fact) => {
  // The second argument is the flag's name, which is cut from a longer label: "Private label
  // likely." leaves "Likely". A label that is nothing but the name is kept.
  expect(sectionFactText(label, "Private label")).toBe(fact);
});

// The first two rows differ in whether the current marketplace, US, is in the list. If it is, it
// is named first and the others follow. If not, the text ends by ruling it out.
test.each([
  ["reported_here", "US, UK, DE", "On the reported-complaints list for US, and for UK and DE"],
  ["cross_marketplace", "UK, DE, FR", "On the reported-complaints list for UK, DE and FR, not for US"],
  ["ok", "", "Not on the reported-complaints list for US"],
])("describes complaints with the status %s", (status, flagged_amazon_marketplaces, text) => {
  const ip = createSection({ status, metrics: { current_marketplace: "US", flagged_amazon_marketplaces } });
  // There is no second source here, so the text has to come from the section's status and metrics.
  expect(reportedComplaintsLine(ip, undefined).text).toBe(text);
});
