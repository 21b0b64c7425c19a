import { act } from "@testing-library/react";
import { expect, test } from "vitest";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import { ASK_AGAIN_MS } from "#core/page/recovery.ts";
import { type FormName, first, openForm } from "#testing/forms.ts";
import type { OpenPage } from "#testing/open-page.tsx";
import { sendWhole } from "./read-then-write.ts";

interface Stored {
  id: string;
  [field: string]: unknown;
}

interface Saved {
  read(page: OpenPage): Promise<object>;
  colleague(record: Stored): [call: string, change: object];
  takesParts?: boolean;
  /** Set if the Save button is disabled while the field matches the last fetched value. */
  waitsForRead?: boolean;
  types: [text: string, stored: object, label?: string | RegExp];
}

const inventory = (page: OpenPage) => page.ask<InventoryOverview>("GET /inventory/overview");
const NAMED: Saved["types"] = ["Mine", { name: "Mine" }];

const SAVED: [FormName, Saved][] = [
  [
    "an approval",
    {
      read: first("/approvals"),
      colleague: ({ id }) => [
        `PATCH /approvals/${id}`,
        { approval_link: "https://sellercentral.amazon.com/a" },
      ],
      takesParts: true,
      types: ["Mine", { notes: "Mine" }, /^Notes/],
    },
  ],
  [
    "a keyword list",
    {
      read: first("/keywords/lists"),
      colleague: ({ id }) => [`PUT /keywords/lists/${id}`, { keywords: ["theirs"] }],
      types: NAMED,
    },
  ],
  [
    "a bundle",
    {
      read: async (page) => (await inventory(page)).bundles[0]!,
      colleague: ({ id }) => [`PUT /inventory/bundles/${id}`, { title: "Theirs" }],
      types: ["MINE", { bundle_sku: "MINE" }],
    },
  ],
  [
    "the restock defaults",
    {
      read: async (page) => (await inventory(page)).preferences!,
      colleague: () => ["PUT /inventory/preferences", { target_days: 77 }],
      waitsForRead: true,
      types: ["33", { lead_days: 33 }],
    },
  ],
  [
    "a strategy",
    {
      async read(page) {
        const { id, name, description, config } = await first<Stored>("/repricer/strategies")(page);
        return { id, name, description, config };
      },
      colleague: ({ id }) => [`PATCH /repricer/strategies/${id}`, { description: "Theirs" }],
      types: NAMED,
    },
  ],
  [
    "a workflow",
    {
      read: first("/repricer/workflows"),
      colleague: ({ id, enabled }) => [`PUT /repricer/workflows/${id}`, { enabled: !enabled }],
      types: NAMED,
    },
  ],
  [
    "a review campaign",
    {
      read: first("/reviews/campaigns"),
      colleague: ({ id }) => [`PATCH /reviews/campaigns/${id}`, { exclude_skus: ["THEIRS"] }],
      takesParts: true,
      types: NAMED,
    },
  ],
  [
    "an alert rule",
    {
      read: first("/alerts/rules"),
      colleague: ({ id }) => [`PATCH /alerts/rules/${id}`, { threshold: 3 }],
      takesParts: true,
      types: NAMED,
    },
  ],
  [
    "a folder",
    {
      read: first("/workspaces"),
      colleague: ({ id }) => [`PATCH /workspaces/${id}`, { description: "Theirs" }],
      takesParts: true,
      types: NAMED,
    },
  ],
  [
    "a SKU format",
    {
      read: first("/listings/sku-templates"),
      colleague: ({ id }) => [`PUT /listings/sku-templates/${id}`, { pattern: "T-{SEQ}" }],
      types: NAMED,
    },
  ],
  [
    "the label printer",
    {
      read: (page) => page.ask("GET /shipments/label-settings"),
      colleague: ({ auto_print }) => ["PUT /shipments/label-settings", { auto_print: !auto_print }],
      types: ["Mine", { condition: "Mine" }],
    },
  ],
  [
    "the notification choices",
    {
      read: async (page) => (await page.ask<{ preferences: object }>("GET /me/notifications")).preferences,
      colleague: ({ desktop_enabled }) => ["PUT /me/notifications", { desktop_enabled: !desktop_enabled }],
      waitsForRead: true,
      types: ["17", { low_stock_units: 17 }],
    },
  ],
  [
    "the buying criteria",
    {
      read: (page) => page.ask("GET /settings/sourcing"),
      colleague: () => ["PUT /settings/sourcing", { min_roi_pct: "77" }],
      types: ["30.00", { min_profit: "30.00" }],
    },
  ],
];

async function openSaved(name: FormName, { read }: Saved) {
  const page = await openForm(name);
  return Object.assign(page, { record: { id: "", ...(await read(page)) } });
}

test.each(SAVED)(
  "an edit of %s survives a failed save, and then overwrites only the edited field",
  async (name, saved) => {
    const { read, colleague, takesParts } = saved;
    const [text, mine, label] = saved.types;
    const page = await openSaved(name, saved);
    page.type(text, label);
    page.control.fault({ path: "/*", status: 503 });
    await page.save();
    page.control.clearFaults();

    const [call, theirs] = colleague(page.record);
    await page.ask(call, takesParts ? theirs : { ...page.record, id: undefined, ...theirs });
    await page.save();
    expect(await read(page)).toMatchObject({ ...mine, ...theirs });
  },
);

test.each(SAVED)("an edit of %s can be undone after a save without a response", async (name, saved) => {
  const [text, mine, label] = saved.types;
  const page = await openSaved(name, saved);
  const opening = page.field(label)!.value;
  const save = page.hold(saved.colleague(page.record)[0]);
  page.type(text, label);
  await page.save();
  await expect.poll(() => saved.read(page)).toMatchObject(mine);
  // Refetching fails too, so the editor doesn't find out that the save succeeded.
  page.control.fault({ path: "/*", status: 503 });
  await save.lose();

  page.control.clearFaults();
  if (saved.waitsForRead) await page.pass(ASK_AGAIN_MS);
  page.type(opening, label);
  await page.save();
  const old = Object.entries(page.record).filter(([field]) => field in mine);
  await expect.poll(() => saved.read(page)).toMatchObject(Object.fromEntries(old));
});

interface SharedList {
  form: FormName;
  read(page: OpenPage): Promise<Stored>;
  list(record: Stored): unknown;
  /** Returns the request that replaces the record's list with `list`. */
  withList(record: Stored, list: string[]): [call: string, body: object];
  field: string | RegExp;
}

test.each<[what: string, shared: SharedList]>([
  [
    "a campaign's SKUs",
    {
      form: "a review campaign",
      read: first("/reviews/campaigns"),
      list: ({ exclude_skus }) => exclude_skus,
      withList: ({ id }, exclude_skus) => [`PATCH /reviews/campaigns/${id}`, { exclude_skus }],
      field: /^SKUs to exclude/,
    },
  ],
  [
    "a keyword list",
    {
      form: "a keyword list",
      read: first("/keywords/lists"),
      list: ({ keywords }) => keywords,
      withList: (record, keywords) => [`PUT /keywords/lists/${record.id}`, { ...record, keywords }],
      field: /^Keywords \(one/,
    },
  ],
  [
    "a tracked seller's tags",
    {
      form: "notes on a tracked seller",
      read: first("/keepa/competitors"),
      list: ({ tags }) => tags,
      withList: ({ id }, tags) => [`PATCH /keepa/competitors/${id}`, { tags }],
      field: "Tags",
    },
  ],
  [
    "the excluded brands",
    {
      form: "the buying criteria",
      read: (page) => page.ask("GET /settings/sourcing"),
      list: ({ excluded_brands }) => excluded_brands,
      withList: (record, excluded_brands) => ["PUT /settings/sourcing", { ...record, excluded_brands }],
      field: "Excluded brands",
    },
  ],
])("when two people change %s at once, both keep their entries", async (_, shared) => {
  const { form, read, list, withList, field } = shared;
  const store = async (page: OpenPage, entries: string[]) => page.ask(...withList(await read(page), entries));
  const page = await openForm(form, (page) => store(page, ["old", "older"]));
  await store(page, ["old", "older", "theirs"]);
  page.type("old, mine", field);
  // Refetch, so that the page's data is newer than what the user started from.
  await act(() => page.cache.invalidateQueries());
  await page.save();
  expect(list(await read(page))).toEqual(["old", "theirs", "mine"]);
});

test("after a colleague has deleted a bundle, saving it fails and the editor stays open", async () => {
  const page = await openForm("a bundle");
  const { id } = (await inventory(page)).bundles[0]!;
  page.type("MINE");
  await page.ask(`DELETE /inventory/bundles/${id}`);
  await page.save();
  expect(page.toasts()).toHaveLength(1);
  expect(page.field()?.value).toBe("MINE");
});

test("sending a whole record keeps a colleague's changes", async () => {
  const stored = { on: false, name: "Old" };
  const send = sendWhole(
    "1",
    async () => ({ ...stored }),
    async (whole) => whole,
  );
  stored.name = "A colleague's";
  expect(await send({ on: true })).toEqual({ on: true, name: "A colleague's" });
});
