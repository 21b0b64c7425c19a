import { screen } from "@testing-library/react";
import { expect, test } from "vitest";
import type { ApprovalRecord } from "#core/api/records/eligibility.ts";
import type { InventoryOverview } from "#core/api/records/inventory.ts";
import type { RepricerDashboard, RepricerListingSettings } from "#core/api/records/repricer.ts";
import type { TrackedSeller } from "#core/api/records/seller-tracking.ts";
import { keepFewSkus } from "#testing/keep-few-skus.ts";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

interface Editor {
  /** What the notes belong to. */
  find(page: OpenPage): Promise<string>;
  address(id: string): string;
  /** The tab or button that leads to the notes. */
  via?: RegExp;
  field: RegExp;
  save: RegExp;
  /** A colleague's write. */
  write(id: string): [call: string, body?: object];
  read(page: OpenPage, id: string): Promise<string | null | undefined>;
}

const sellers = (page: OpenPage) => page.ask<TrackedSeller[]>("GET /keepa/competitors");
const approvals = (page: OpenPage) => page.ask<ApprovalRecord[]>("GET /approvals");
const stock = async (page: OpenPage) => (await page.ask<InventoryOverview>("GET /inventory/overview")).rows!;

const editors: Record<string, Editor> = {
  "a tracked seller": {
    find: async (page) => (await sellers(page))[0]!.id,
    address: (id) => `/competitors/${id}`,
    field: /^Research notes/,
    save: /^Save$/,
    write: (id) => [`PATCH /keepa/competitors/${id}`],
    read: async (page, id) => (await sellers(page)).find((seller) => seller.id === id)!.notes,
  },
  "a repricer listing": {
    find: async (page) =>
      (await page.ask<RepricerDashboard>("GET /repricer/dashboard")).items[0]!.settings_id,
    address: (id) => `/repricer/listings/${id}`,
    via: /^Settings$/,
    field: /^Notes/,
    save: /^Save note$/,
    write: (id) => [`PATCH /repricer/listings/${id}`],
    read: async (page, id) => (await page.ask<RepricerListingSettings>(`GET /repricer/listings/${id}`)).notes,
  },
  "a SKU": {
    find: keepFewSkus,
    address: (sku) => `/inventory?sku=${encodeURIComponent(sku)}`,
    via: /^Sourcing$/,
    field: /^Notes/,
    save: /^Save sourcing$/,
    write: (seller_sku) => ["PUT /inventory/sku-settings", { seller_sku }],
    read: async (page, sku) => (await stock(page)).find(({ seller_sku }) => seller_sku === sku)!.notes,
  },
  "an approval": {
    find: async (page) => (await approvals(page))[0]!.id,
    address: (id) => `/ungating?record=${id}`,
    via: /^Edit$/,
    field: /^Notes/,
    save: /^Save changes$/,
    write: (id) => [`PATCH /approvals/${id}`],
    read: async (page, id) => (await approvals(page)).find((approval) => approval.id === id)!.notes,
  },
};

test.each(Object.entries(editors))(
  "notes of %s replace a colleague's newer ones only once these were shown",
  async (_, { find, address, via, field, save, write, read }) => {
    const page = await openPage("/settings/about");
    const id = await find(page);
    const [call, body] = write(id);
    const colleagueWrites = (notes: string) => page.ask(call, { ...body, notes });
    const press = async (name: RegExp) => {
      await page.user.click(
        screen.getAllByText(name, { selector: "main button, [role=dialog] button" }).at(-1)!,
      );
      await page.settled();
    };
    await colleagueWrites("Old");
    await page.go(address(id));
    if (via) await press(via);

    const notes = screen.getByLabelText<HTMLTextAreaElement>(field, { selector: "textarea" });
    await page.user.type(notes, ", mine");
    await colleagueWrites("Theirs");
    await press(save);
    const shown = () => screen.queryByText("Theirs", { selector: "[data-slot=form-field] *" });
    expect(shown()).not.toBeNull();
    expect([await read(page, id), notes.value]).toEqual(["Theirs", "Old, mine"]);
    await press(save);
    expect([await read(page, id), shown()]).toEqual(["Old, mine", null]);

    // The form of an approval has closed by now.
    if (!notes.isConnected) return;
    await page.user.type(notes, " too");
    await press(save);
    expect(await read(page, id)).toBe("Old, mine too");
  },
);
