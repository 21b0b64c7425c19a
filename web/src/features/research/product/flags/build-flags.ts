/*
 * Merges everything an analysis found about a product into one flag per topic and sorts the flags
 * by severity. Checks, analysis sections, risk flags and the seller-history result pass in that
 * order through one shared map, mostly by way of `raiseFlag`, which keeps the worst status and
 * collects details. The order matters, because on equal status the earlier source keeps its fact,
 * and later steps look at what earlier ones stored. Links and the two IP lines come last, since
 * they attach to flags that must already exist.
 */
import type {
  ProductAnalysis,
  ProductCheck,
  RiskAnalysisSection,
  RiskFlag,
} from "#core/api/records/research.ts";
import { mergeFindingSections, splitFirstSentence } from "#features/ip-risk/findings.ts";
import type { IpRiskCheckState } from "#features/ip-risk/use-ip-risk-check.ts";
import { humanizeLabel } from "#shared/format.ts";
import { normalizeRiskFlags } from "../../risk-flags.ts";
import {
  capitalizeFact,
  FLAG_BY_RISK_CODE,
  normalizeDangerousGoodsCheck,
  riskFlagKey,
  sectionFactText,
} from "./flag-facts.ts";
import {
  FLAG_CATALOGUE,
  type FlagStatus,
  getStatusRank,
  isConcern,
  type ProductFlag,
  toFlagStatus,
} from "./flag-model.ts";
import { reportedComplaintsLine, sellerExitPatternsFact, sellerExitPatternsLine } from "./ip-lines.ts";

/**
 * The picked fields may be missing, but `eligibility` and `catalog` are required: the first
 * supplies the fallback check, the second the pack size.
 */
export type Findings = Partial<
  Pick<ProductAnalysis, "checks" | "risk_flags" | "risk_analysis" | "brand_complaints">
> & {
  eligibility: { status: string };
  catalog: { package_quantity: number | null };
};

/**
 * Keyed by flag ID. The helpers change the map and its flag objects in place, so a reference from
 * `flags.get` sees later updates.
 */
type FlagsById = Map<string, ProductFlag>;

/** Returns one flag for each check, worst first. */
export function buildProductFlags(analysis: Findings, ipCheck?: IpRiskCheckState): ProductFlag[] {
  const flags: FlagsById = new Map();
  const sections = mergeFindingSections(analysis.risk_analysis);
  addChecks(flags, analysis);
  addSections(flags, sections);
  addRiskFlags(flags, analysis);
  if (ipCheck) addPatterns(flags, ipCheck);
  // `addSections` skips the eligibility section, but its links still reach the eligibility flag if
  // a check created one. Without a flag, `addLink` ignores them.
  for (const { key, links } of sections) {
    for (const href of links ?? []) addLink(flags.get(key), href);
  }
  // Must follow `addPatterns`, which can replace the whole IP fact and would wipe out the
  // "Reported complaints" prefix added here.
  addIpLines(flags, analysis, ipCheck);
  return [...flags.values()].sort(compareFlags);
}

const FLAG_IDS = [...FLAG_CATALOGUE.keys()];
/**
 * An ID outside the catalogue gets the position after the last entry, so it sorts behind the known
 * flags of its status.
 */
const getPosition = ({ id }: ProductFlag) => (FLAG_IDS.includes(id) ? FLAG_IDS.indexOf(id) : FLAG_IDS.length);

/** Sorts the worst flags first, and flags with the same status by their position in the catalogue. */
function compareFlags(a: ProductFlag, b: ProductFlag): number {
  const statusDifference = getStatusRank(a.status) - getStatusRank(b.status);
  return statusDifference === 0 ? getPosition(a) - getPosition(b) : statusDifference;
}

/** Adds a finding to a flag. The worst finding sets the flag's status and fact. All findings add their details. */
function raiseFlag(
  flags: FlagsById,
  id: string,
  status: FlagStatus,
  fact: string,
  detail?: string,
): ProductFlag {
  const name = FLAG_CATALOGUE.get(id) ?? humanizeLabel(id);
  const flag = flags.get(id) ?? { id, name, status, fact, details: [], links: [] };
  flags.set(id, flag);
  // A lower rank is worse. A "warn" finding (1) replaces the fact of an "info" flag (3), but a
  // second "warn" leaves the first fact in place.
  if (getStatusRank(status) < getStatusRank(flag.status)) Object.assign(flag, { status, fact });
  if (detail && !flag.details.includes(detail)) flag.details.push(detail);
  return flag;
}

function addLink(flag: ProductFlag | undefined, href: string): void {
  if (flag && !flag.links.some((link) => link.href === href))
    flag.links.push({ href, label: "Request approval" });
}

function createEligibilityCheck({ status }: Findings["eligibility"]): ProductCheck {
  const check = { id: "eligibility", detail: "", link: null };
  if (status === "eligible") return { ...check, status: "ok", value: "Eligible" };
  if (status === "restricted") return { ...check, status: "bad", value: "Restricted" };
  return { ...check, status: "unknown", value: "Not checked" };
}

function addChecks(flags: FlagsById, { checks, eligibility }: Findings): void {
  // The fallback covers only a missing or empty list. A list that has checks but none for
  // eligibility gets no eligibility flag here.
  const checksOrDefault = checks?.length ? checks : [createEligibilityCheck(eligibility)];
  for (const check of checksOrDefault) {
    const { id, status, value, detail, link } = normalizeDangerousGoodsCheck(check);
    const fact =
      id === "eligibility" && value === "Approval required" ? "Approval needed" : capitalizeFact(value);
    const flag = raiseFlag(flags, id, toFlagStatus(status), fact, detail);
    if (link) addLink(flag, link);
  }
}

function addSections(flags: FlagsById, sections: RiskAnalysisSection[]): void {
  for (const section of sections) {
    const { key, tone, label, title, explanation } = section;
    if (key === "eligibility") continue;
    // Any other tone, even a favourable one, becomes "unknown", which ranks worse than "ok" and so
    // can replace a passing check's fact.
    const status = tone === "bad" || tone === "warn" || tone === "info" ? tone : "unknown";
    const flag = raiseFlag(flags, key, status, sectionFactText(label, FLAG_CATALOGUE.get(key) ?? title));
    flag.section = section;
    // Drops a check's detail that repeats the section's explanation word for word, as the section
    // itself is now attached to the flag.
    flag.details = flag.details.filter((detail) => detail !== explanation);
  }
}

function addRiskFlags(flags: FlagsById, { risk_flags, risk_analysis, catalog }: Findings): void {
  const privateLabelCodes = risk_analysis?.private_label?.indicators?.map(({ code }) => code) ?? [];
  for (const riskFlag of normalizeRiskFlags(risk_flags)) {
    const id = riskFlagKey(riskFlag.code, privateLabelCodes);
    // Eligibility codes are dropped, so that flag's status and fact come from the checks alone.
    if (id !== "eligibility") addRiskFlag(flags, id, riskFlag, catalog.package_quantity);
  }
}

const STATUS_BY_SEVERITY = { critical: "bad", warning: "warn", info: "info" } as const;

function addRiskFlag(
  flags: FlagsById,
  id: string,
  { code, severity, message }: RiskFlag,
  packSize: number | null,
): void {
  const existingFlag = flags.get(id);
  if (code === "hazmat_unknown") {
    // "Unknown" ranks worse than "info" and "ok", so raising it on an existing hazmat flag could
    // hide a real answer. It is used only when there is no other finding.
    if (!existingFlag) raiseFlag(flags, "hazmat", "unknown", "Unknown", message);
    return;
  }
  const status = STATUS_BY_SEVERITY[severity];
  if (id === "multipack") {
    raiseFlag(flags, id, status, packSize ? `${packSize}-pack` : "Yes", message);
    return;
  }
  // The section already explains the IP risk.
  if (id === "ip" && existingFlag?.section) {
    // Passing the flag's own fact and no detail means that only the status can change, and only
    // for the worse.
    raiseFlag(flags, id, status, existingFlag.fact);
    return;
  }
  const knownRisk = FLAG_BY_RISK_CODE.get(code);
  // The prepared fact fits only the code's usual flag. If `generic_brand` was moved to
  // "private_label", "Generic or missing" would describe the wrong topic, so the message's first
  // sentence is used.
  const knownFact = knownRisk?.key === id ? knownRisk.fact : undefined;
  const [firstSentence] = splitFirstSentence(message);
  raiseFlag(flags, id, status, knownFact ?? capitalizeFact(firstSentence), message);
}

/**
 * If the IP flag isn't a concern yet, the patterns in the seller history replace its status and fact. If both are a
 * concern, the flag shows both facts.
 */
function addPatterns(flags: FlagsById, ipCheck: IpRiskCheckState): void {
  const patterns = sellerExitPatternsFact(ipCheck);
  const existingFlag = flags.get("ip");
  if (!existingFlag) raiseFlag(flags, "ip", patterns.status, patterns.fact);
  else if (!isConcern(existingFlag)) Object.assign(existingFlag, patterns);
  else if (isConcern(patterns)) {
    // Built before `raiseFlag` runs, because that call can overwrite `existingFlag.fact` when the
    // patterns are worse.
    const bothFacts = `${existingFlag.fact} · ${patterns.fact}`;
    raiseFlag(flags, "ip", patterns.status, patterns.fact);
    existingFlag.fact = bothFacts;
  }
}

function addIpLines(
  flags: FlagsById,
  { risk_analysis, brand_complaints }: Findings,
  ipCheck?: IpRiskCheckState,
): void {
  // Complaint data alone is enough to create the IP flag. Otherwise a product without any IP
  // finding gets no IP lines.
  if (brand_complaints && !flags.has("ip")) raiseFlag(flags, "ip", "unknown", "Not checked");
  const flag = flags.get("ip");
  if (!flag) return;
  const complaints = reportedComplaintsLine(risk_analysis?.ip, brand_complaints);
  flag.ip = { complaints, patterns: sellerExitPatternsLine(ipCheck) };
  if (complaints.status === "bad" && !/reported|complaint/i.test(flag.fact))
    flag.fact = `Reported complaints · ${flag.fact}`;
}
