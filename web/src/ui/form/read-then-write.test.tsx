/*
 * Edits forms while something else happens to the same record: a failed save, a lost response, a
 * colleague's change or a deletion. `FORM_CASES` feeds the first two tests, and a second table
 * covers lists that two people edit at once. The tests read the record back from the service, so
 * they check what was stored and not just what the page shows. The last test checks
 * `createPartialUpdate` by itself, without a page.
 */
import { act } from "@testing-library/react";
import { expect, test } from "vitest";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import { RETRY_INTERVAL_MS } from "#core/page/recovery.ts";
import { type FormName, fetchFirstRecord, openForm } from "#testing/forms.ts";
import type { OpenPage } from "#testing/open-page.tsx";
import { createPartialUpdate } from "./read-then-write.ts";

interface Stored {
  id: string;
  [field: string]: unknown;
}

interface FormCase {
  read(page: OpenPage): Promise<object>;
  /**
   * The change must concern a different field from `input`. The tests expect both edits to
   * survive, and with a shared field the colleague's value would hide the loss of the user's.
   */
  getColleagueChange(record: Stored): [call: string, change: object];
  /**
   * If this isn't set, the colleague's request has to contain the whole record with the change
   * merged into it.
   */
  acceptsPartialUpdate?: boolean;
  /** Set if the Save button is disabled while the field matches the last fetched value. */
  waitsForRead?: boolean;
  /**
   * The text to type, the fields that the service should then hold, and the field's label. Text
   * and stored value can differ in type: "33" is stored as the number 33 in `lead_days`.
   */
  input: [text: string, stored: object, label?: string | RegExp];
}

const fetchInventory = (page: OpenPage) => page.callService<InventoryOverview>("GET /inventory/overview");
const NAME_INPUT: FormCase["input"] = ["Mine", { name: "Mine" }];

const FORM_CASES: [FormName, FormCase][] = [
  [
    "an approval",
    {
      read: (page) => fetchFirstRecord(page, "/approvals"),
      getColleagueChange: ({ id }) => [
        `PATCH /approvals/${id}`,
        { approval_link: "https://sellercentral.amazon.com/a" },
      ],
      acceptsPartialUpdate: true,
      input: ["Mine", { notes: "Mine" }, /^Notes/],
    },
  ],
  [
    "a keyword list",
    {
      read: (page) => fetchFirstRecord(page, "/keywords/lists"),
      getColleagueChange: ({ id }) => [`PUT /keywords/lists/${id}`, { keywords: ["theirs"] }],
      input: NAME_INPUT,
    },
  ],
  [
    "a bundle",
    {
      read: async (page) => (await fetchInventory(page)).bundles[0]!,
      getColleagueChange: ({ id }) => [`PUT /inventory/bundles/${id}`, { title: "Theirs" }],
      input: ["MINE", { bundle_sku: "MINE" }],
    },
  ],
  [
    "the restock defaults",
    {
      read: async (page) => (await fetchInventory(page)).preferences!,
      getColleagueChange: () => ["PUT /inventory/preferences", { target_days: 77 }],
      waitsForRead: true,
      input: ["33", { lead_days: 33 }],
    },
  ],
  [
    "a strategy",
    {
      async read(page) {
        // Only these fields are kept because the record is also sent back as the body of the
        // colleague's request.
        const { id, name, description, config } = await fetchFirstRecord<Stored>(
          page,
          "/repricer/strategies",
        );
        return { id, name, description, config };
      },
      getColleagueChange: ({ id }) => [`PATCH /repricer/strategies/${id}`, { description: "Theirs" }],
      input: NAME_INPUT,
    },
  ],
  [
    "a workflow",
    {
      read: (page) => fetchFirstRecord(page, "/repricer/workflows"),
      // Negating the stored value ensures that the request really changes something, whichever
      // state the workflow starts in.
      getColleagueChange: ({ id, enabled }) => [`PUT /repricer/workflows/${id}`, { enabled: !enabled }],
      input: NAME_INPUT,
    },
  ],
  [
    "a review campaign",
    {
      read: (page) => fetchFirstRecord(page, "/reviews/campaigns"),
      getColleagueChange: ({ id }) => [`PATCH /reviews/campaigns/${id}`, { exclude_skus: ["THEIRS"] }],
      acceptsPartialUpdate: true,
      input: NAME_INPUT,
    },
  ],
  [
    "an alert rule",
    {
      read: (page) => fetchFirstRecord(page, "/alerts/rules"),
      getColleagueChange: ({ id }) => [`PATCH /alerts/rules/${id}`, { threshold: 3 }],
      acceptsPartialUpdate: true,
      input: NAME_INPUT,
    },
  ],
  [
    "a folder",
    {
      read: (page) => fetchFirstRecord(page, "/workspaces"),
      getColleagueChange: ({ id }) => [`PATCH /workspaces/${id}`, { description: "Theirs" }],
      acceptsPartialUpdate: true,
      input: NAME_INPUT,
    },
  ],
  [
    "a SKU format",
    {
      read: (page) => fetchFirstRecord(page, "/listings/sku-templates"),
      getColleagueChange: ({ id }) => [`PUT /listings/sku-templates/${id}`, { pattern: "T-{SEQ}" }],
      input: NAME_INPUT,
    },
  ],
  [
    "the label printer",
    {
      read: (page) => page.callService("GET /shipments/label-settings"),
      getColleagueChange: ({ auto_print }) => ["PUT /shipments/label-settings", { auto_print: !auto_print }],
      input: ["Mine", { condition: "Mine" }],
    },
  ],
  [
    "the notification choices",
    {
      // The choices are nested in the answer, while the tests compare and send them as a flat
      // record.
      read: async (page) =>
        (await page.callService<{ preferences: object }>("GET /me/notifications")).preferences,
      getColleagueChange: ({ desktop_enabled }) => [
        "PUT /me/notifications",
        { desktop_enabled: !desktop_enabled },
      ],
      waitsForRead: true,
      input: ["17", { low_stock_units: 17 }],
    },
  ],
  [
    "the buying criteria",
    {
      read: (page) => page.callService("GET /settings/sourcing"),
      getColleagueChange: () => ["PUT /settings/sourcing", { min_roi_pct: "77" }],
      input: ["30.00", { min_profit: "30.00" }],
    },
  ],
];

async function openFormCase(name: FormName, { read }: FormCase) {
  const page = await openForm(name);
  // Settings without an id get an empty one to satisfy `Stored`. An id that was read replaces it,
  // because the spread comes later.
  return Object.assign(page, { record: { id: "", ...(await read(page)) } });
}

test.each(FORM_CASES)(
  "an edit of %s survives a failed save, and then overwrites only the edited field",
  async (name, formCase) => {
    const { read, getColleagueChange, acceptsPartialUpdate } = formCase;
    const [text, mine, label] = formCase.input;
    const page = await openFormCase(name, formCase);
    page.type(text, label);
    page.control.fault({ path: "/*", status: 503 });
    await page.save();
    page.control.clearFaults();

    const [call, theirs] = getColleagueChange(page.record);
    // `theirs` comes last, so it wins over the record's old value. `id` is overridden with
    // `undefined`, as the path already names the record where one is needed.
    await page.callService(
      call,
      acceptsPartialUpdate ? theirs : { ...page.record, id: undefined, ...theirs },
    );
    await page.save();
    // For the keyword list this expects the name "Mine" along with the keywords ["theirs"]. If the
    // second save sent the record as it was when the form opened, the colleague's keywords would
    // be lost.
    expect(await read(page)).toMatchObject({ ...mine, ...theirs });
  },
);

test.each(FORM_CASES)(
  "an edit of %s can be undone after a save without a response",
  async (name, formCase) => {
    const [text, mine, label] = formCase.input;
    const page = await openFormCase(name, formCase);
    // The original text is taken before typing, because it is typed back in later to undo the
    // edit.
    const initialText = page.findField(label)!.value;
    // The colleague's call doubles as the form's own save request here, so only its method and
    // path are used. The hold must be set up before saving.
    const heldSave = page.holdResponse(formCase.getColleagueChange(page.record)[0]);
    page.type(text, label);
    await page.save();
    // This waits until the service has stored the edit. Losing the response earlier wouldn't prove
    // that the save went through.
    await expect.poll(() => formCase.read(page)).toMatchObject(mine);
    // Refetching fails too, so the editor doesn't find out that the save succeeded.
    page.control.fault({ path: "/*", status: 503 });
    await heldSave.lose();

    page.control.clearFaults();
    // These forms still have the value from before the save as their last fetched one, so typing
    // the original text would leave Save disabled. Once the retry interval has passed, they can
    // fetch the stored value and see a difference.
    if (formCase.waitsForRead) await page.advanceTime(RETRY_INTERVAL_MS);
    page.type(initialText, label);
    await page.save();
    // Only the edited fields are compared, with the values read at the start. For the restock
    // defaults that is `lead_days` alone.
    const originalFields = Object.entries(page.record).filter(([field]) => field in mine);
    await expect.poll(() => formCase.read(page)).toMatchObject(Object.fromEntries(originalFields));
  },
);

interface SharedList {
  form: FormName;
  read(page: OpenPage): Promise<Stored>;
  getList(record: Stored): unknown;
  /** Returns the request that replaces the record's list with `entries`. */
  createListUpdate(record: Stored, entries: string[]): [call: string, body: object];
  field: string | RegExp;
}

test.each<[what: string, shared: SharedList]>([
  [
    "a campaign's SKUs",
    {
      form: "a review campaign",
      read: (page) => fetchFirstRecord(page, "/reviews/campaigns"),
      getList: ({ exclude_skus }) => exclude_skus,
      createListUpdate: ({ id }, exclude_skus) => [`PATCH /reviews/campaigns/${id}`, { exclude_skus }],
      field: /^SKUs to exclude/,
    },
  ],
  [
    "a keyword list",
    {
      form: "a keyword list",
      read: (page) => fetchFirstRecord(page, "/keywords/lists"),
      getList: ({ keywords }) => keywords,
      // This request replaces the whole record, so the other fields are sent along. The campaign's
      // request above needs only the list.
      createListUpdate: (record, keywords) => [`PUT /keywords/lists/${record.id}`, { ...record, keywords }],
      field: /^Keywords \(one/,
    },
  ],
  [
    "a tracked seller's tags",
    {
      form: "notes on a tracked seller",
      read: (page) => fetchFirstRecord(page, "/keepa/competitors"),
      getList: ({ tags }) => tags,
      createListUpdate: ({ id }, tags) => [`PATCH /keepa/competitors/${id}`, { tags }],
      field: "Tags",
    },
  ],
  [
    "the excluded brands",
    {
      form: "the buying criteria",
      read: (page) => page.callService("GET /settings/sourcing"),
      getList: ({ excluded_brands }) => excluded_brands,
      createListUpdate: (record, excluded_brands) => [
        "PUT /settings/sourcing",
        { ...record, excluded_brands },
      ],
      field: "Excluded brands",
    },
  ],
])("when two people change %s at once, both keep their entries", async (_, shared) => {
  const { form, read, getList, createListUpdate, field } = shared;
  // The record is read again for every change, so that a request with the whole record doesn't
  // bring back old values of other fields.
  const saveList = async (page: OpenPage, entries: string[]) =>
    page.callService(...createListUpdate(await read(page), entries));
  const page = await openForm(form, (page) => saveList(page, ["old", "older"]));
  await saveList(page, ["old", "older", "theirs"]);
  page.type("old, mine", field);
  // Refetch, so that the page's data is newer than what the user started from.
  await act(() => page.cache.invalidateQueries());
  await page.save();
  // Compared with the starting list, the user removed "older" and added "mine". Applying that to
  // ["old", "older", "theirs"] gives this result. A comparison with the refetched list would
  // instead treat "theirs" as removed by the user.
  expect(getList(await read(page))).toEqual(["old", "theirs", "mine"]);
});

test("after a colleague has deleted a bundle, saving it fails and the editor stays open", async () => {
  const page = await openForm("a bundle");
  const { id } = (await fetchInventory(page)).bundles[0]!;
  page.type("MINE");
  await page.callService(`DELETE /inventory/bundles/${id}`);
  await page.save();
  expect(page.getToasts()).toHaveLength(1);
  // If the editor had closed, the optional chaining would give `undefined`, and the check would
  // fail with a clear difference.
  expect(page.findField()?.value).toBe("MINE");
});

test("sending a whole record keeps a colleague's changes", async () => {
  const stored = { on: false, name: "Old" };
  const send = createPartialUpdate(
    "1",
    async () => ({ ...stored }),
    async (whole) => whole,
  );
  // The name changes after `send` was created, and each read returns a copy. The expected result
  // therefore needs a read at the time of sending, with the edit applied on top.
  stored.name = "A colleague's";
  expect(await send({ on: true })).toEqual({ on: true, name: "A colleague's" });
});
