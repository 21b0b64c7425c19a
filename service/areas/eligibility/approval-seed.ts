/*
 * Creates the approval records that a workspace starts with, from a fixed list of templates. For
 * each template, a finder lists the subjects that fit its scope and state, one that hasn't been
 * used yet is picked, and the dates, checklist and documents are derived from the template's
 * numbers. The random values come from one generator that is passed along, so adding or moving a
 * draw can change the records after it. A workspace without a past gets no records.
 */
import type {
  ApprovalDocument,
  ApprovalRecord,
  ApprovalScope,
  ApprovalState,
  DocumentKind,
} from "#core/api/records/eligibility.ts";
import { HOUR, toIsoString } from "#service/kernel/clock.ts";
import { createRandom, type Random } from "#service/kernel/random.ts";
import type { Workspace } from "#service/kernel/workspace.ts";
import { type Day, formatDay, getCalendar } from "#service/shop/days.ts";
import { SUPPLIERS } from "#service/shop/habits.ts";
import { createChecklist, INVOICE_STEPS, RECOMMENDED_STEPS } from "./checklists.ts";
import { createSamplePdf, getFileDetails } from "./documents.ts";
import { getPastChecks } from "./past.ts";
import {
  getApprovalUrl,
  getBrandVerdict,
  getOrigin,
  isCategoryGated,
  VERDICTS,
  wasSelling,
} from "./restrictions.ts";

/**
 * Makes the optional fields of the API type mandatory, so every place that builds a record has to
 * fill in each of them.
 */
export type Approval = Required<ApprovalRecord>;

interface SampleRecord {
  scope: ApprovalScope;
  state: ApprovalState;
  /** How many steps of the checklist are done. */
  doneCount: number;
  /** In how many days the approval expires. */
  expiresIn?: number;
  notes?: string;
}

/**
 * The position in this list sets the age of a record, because later templates get an earlier
 * update time. Keep in mind that `doneCount` also has side effects: above 1 the record gets an
 * invoice, and above 3 a case number in its notes.
 */
const SAMPLE_RECORDS: SampleRecord[] = [
  {
    scope: "brand",
    state: "gathering_documents",
    doneCount: 1,
    notes: "The supplier promised the invoice for Friday.\nAsk for a letter of authorization as well.",
  },
  {
    scope: "asin",
    state: "submitted",
    doneCount: 6,
    notes: "Amazon asked for photos of all sides of the package.",
  },
  {
    scope: "brand",
    state: "approved",
    doneCount: 5,
    expiresIn: 12,
    notes: "The brand's letter is about to expire: ask for a new one in time.",
  },
  { scope: "brand", state: "not_started", doneCount: 0 },
  { scope: "category", state: "gathering_documents", doneCount: 2 },
  { scope: "category", state: "approved", doneCount: 5, expiresIn: 240 },
  { scope: "brand", state: "submitted", doneCount: 4 },
  {
    scope: "asin",
    state: "denied",
    doneCount: 6,
    notes: "The address on the invoice didn't match Seller Central.",
  },
  { scope: "brand", state: "approved", doneCount: 5, expiresIn: 27 },
  { scope: "brand", state: "expired", doneCount: 5, expiresIn: -18 },
];

/** With fewer products to choose from, records can also be about products that aren't in stock. */
const MIN_STOCKED_PRODUCTS = 4;

/**
 * Returns a function that finds the products, brands or categories for a sample record. Approved records are about
 * products that the account can sell, and the others about products that need approval.
 */
function createSubjectFinder(workspace: Workspace) {
  const { products } = workspace.world;
  const brands = [...new Set(products.map(({ brand }) => brand))];
  const categories = [...new Set(products.map(({ subcategory }) => subcategory))];
  // Only the last past check counts. A product that was never checked is treated as not needing
  // approval.
  function needsApproval(asin: string): boolean {
    const latestCheck = getPastChecks(workspace, asin).at(-1);
    return latestCheck !== undefined && VERDICTS[latestCheck.verdict].state === "approval_required";
  }
  const asins = products.map(({ asin }) => asin);
  // Worked out once for each finder, so the past checks aren't read again for every template.
  const stockedAsins = asins.filter((it) => wasSelling(workspace, it) && needsApproval(it));

  return ({ scope, state }: SampleRecord): string[] => {
    const isApproved = state === "approved";
    switch (scope) {
      // The templates with this scope are submitted or denied, so this branch doesn't look at
      // `isApproved`.
      case "asin":
        // With four or more stocked products only those are used. With three, the choice widens to
        // all products that need approval.
        return stockedAsins.length >= MIN_STOCKED_PRODUCTS ? stockedAsins : asins.filter(needsApproval);
      case "brand": {
        const verdict = isApproved ? "open" : "brand-gated";
        return brands.filter((it) => getBrandVerdict(workspace, it) === verdict);
      }
      case "category":
        // Approved records need a category that isn't gated, and the others one that is, so the
        // two flags have to differ.
        return categories.filter((it) => isCategoryGated(workspace, it) !== isApproved);
    }
  };
}

function createSampleDocument(
  rng: Random,
  kind: DocumentKind,
  day: Day,
  expiryDay: Day | null,
): ApprovalDocument {
  // The file details below are computed from a PDF that depends only on this name. The download
  // route creates the same PDF from the name again, so the stored size and hash keep matching it.
  const name = `${kind === "loa" ? "authorization" : "invoice"}-${rng.int(10_000, 99_999)}.pdf`;
  return {
    id: rng.uuid(),
    original_filename: name,
    kind,
    supplier_name: rng.pick(SUPPLIERS).name,
    document_date: formatDay(day),
    expires_on: expiryDay === null ? null : formatDay(expiryDay),
    ...getFileDetails(createSamplePdf(name)),
  };
}

/** Returns an invoice for records with some progress, and a letter for brands that were approved. */
function createSampleDocuments(
  rng: Random,
  { scope, doneCount }: SampleRecord,
  updateDay: Day,
  expiryDay: Day | null,
): ApprovalDocument[] {
  const documents: ApprovalDocument[] = [];
  if (doneCount > 1) documents.push(createSampleDocument(rng, "invoice", updateDay - rng.int(5, 60), null));
  // Only brands get a letter; an approved category has an expiry date but no letter. The letter is
  // dated 365 days before it expires, so one with 12 days left is 353 days old.
  if (expiryDay !== null && scope === "brand")
    documents.push(createSampleDocument(rng, "loa", expiryDay - 365, expiryDay));
  return documents;
}

export function createSampleApprovals(workspace: Workspace): Approval[] {
  const { at, hasPast } = getOrigin(workspace);
  if (!hasPast) return [];
  const rng = createRandom(`${workspace.id} approvals`);
  const calendar = getCalendar(workspace);
  const findSubjects = createSubjectFinder(workspace);
  const usedSubjects = new Set<string>();
  // A large workspace goes through the templates twice, which gives up to 20 records.
  const sampleRecords =
    workspace.world.size === "large" ? [...SAMPLE_RECORDS, ...SAMPLE_RECORDS] : SAMPLE_RECORDS;

  return sampleRecords.flatMap((sampleRecord, i) => {
    // Each subject is used once at most, across all scopes. If the pick finds nothing, the
    // template is skipped, so there can be fewer records than templates.
    const subject = rng.pick(findSubjects(sampleRecord).filter((it) => !usedSubjects.has(it)));
    if (!subject) return [];
    usedSubjects.add(subject);
    const { scope, state, doneCount, expiresIn, notes } = sampleRecord;
    const isRepeat = i >= SAMPLE_RECORDS.length;
    // The age grows with the square of the position: 3 hours for the first record, 12 for the
    // second, 39 for the third and 732 for the tenth. This also puts the list in the order that
    // `getApprovals` promises, newest first.
    const updatedAt = at - (3 + i * i * 9) * HOUR;
    // Counted from the workspace's origin, not from the record's update. In the second pass the
    // distance doubles, so 12 days become 24 and -18 become -36.
    const expiryDay = expiresIn === undefined ? null : calendar.getDayAt(at) + expiresIn * (isRepeat ? 2 : 1);
    // The subject can be an ASIN, a brand or a subcategory. The first product that matches any of
    // these provides the approval link.
    const product = workspace.world.products.find((it) =>
      [it.asin, it.brand, it.subcategory].includes(subject),
    );
    // Is `false` when few steps are done, and the filter on the notes then drops it.
    const caseId = doneCount > 3 && `Case ${rng.text(11, "123456789")}`;
    return {
      id: rng.uuid(),
      scope,
      scope_value: subject,
      state,
      approval_link: product && doneCount > 0 ? getApprovalUrl(workspace, product.asin) : null,
      expires_on: expiryDay === null ? null : formatDay(expiryDay),
      remind_on: expiryDay === null ? null : formatDay(expiryDay - 7),
      notes: [caseId, !isRepeat && notes].filter(Boolean).join("\n") || null,
      checklist: createChecklist(scope === "asin" ? INVOICE_STEPS : RECOMMENDED_STEPS, doneCount),
      documents: createSampleDocuments(rng, sampleRecord, calendar.getDayAt(updatedAt), expiryDay),
      updated_at: toIsoString(updatedAt),
    };
  });
}
