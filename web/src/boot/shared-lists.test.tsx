/*
 * Checks that lists edited as text are merged with what others stored meanwhile. Each entry of the
 * table tells how to read a record, replace its list and reach its field. One test then runs them
 * all: it stores a known list, opens the form, changes the list behind the page's back, and saves
 * what was typed.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { type OpenPage, openPage } from "#testing/open-page.tsx";

interface Stored {
  id: string;
  [field: string]: unknown;
}

/**
 * Only asking is needed, so a record can be read both before the page opens and through the open
 * page.
 */
type Asking = Pick<OpenPage, "ask">;

interface SharedList {
  /**
   * A function where the address contains the record's id, which is known only after reading.
   */
  address: string | ((record: Stored) => string);
  read(service: Asking): Promise<Stored>;
  list(record: Stored): unknown;
  /** What saves the record with another list. */
  withList(record: Stored, list: string[]): [call: string, body: object];
  /**
   * Left out where the field is on the page itself and no form has to be opened first.
   */
  opens?(record: Stored): string;
  field: string | RegExp;
  saves: string;
}

/**
 * An empty answer gives undefined despite the type, so the service must hold at least one record.
 */
const first = (path: string) => async (service: Asking) => (await service.ask<Stored[]>(`GET ${path}`))[0]!;

const LISTS: Record<string, SharedList> = {
  "a campaign's SKUs": {
    address: "/reviews",
    read: first("/reviews/campaigns"),
    list: ({ exclude_skus }) => exclude_skus,
    withList: ({ id }, exclude_skus) => [`PATCH /reviews/campaigns/${id}`, { exclude_skus }],
    opens: ({ name }) => `Edit ${name}`,
    field: /^SKUs to exclude/,
    saves: "Save changes",
  },
  "a keyword list": {
    address: "/market?tab=keywords",
    read: first("/keywords/lists"),
    list: ({ keywords }) => keywords,
    // This call takes the whole record, so the other fields are sent along unchanged. The PATCH
    // calls send the list alone.
    withList: (record, keywords) => [`PUT /keywords/lists/${record.id}`, { ...record, keywords }],
    opens: ({ name }) => `Edit ${name}`,
    field: /^Keywords \(one/,
    saves: "Save list",
  },
  "a tracked seller's tags": {
    address: ({ id }) => `/competitors/${id}`,
    read: first("/keepa/competitors"),
    list: ({ tags }) => tags,
    withList: ({ id }, tags) => [`PATCH /keepa/competitors/${id}`, { tags }],
    field: "Tags",
    saves: "Save",
  },
  "the excluded brands": {
    address: "/settings",
    read: ({ ask }) => ask("GET /settings/sourcing"),
    list: ({ excluded_brands }) => excluded_brands,
    withList: (record, excluded_brands) => ["PUT /settings/sourcing", { ...record, excluded_brands }],
    field: "Excluded brands",
    saves: "Save changes",
  },
};

async function openList({ address, read, withList, opens, field, saves }: SharedList) {
  // Filled in by the before callback, which has to run before the address, the button's name and
  // the returned page use it.
  let record!: Stored;
  const page = await openPage("/notifications", {
    async before(service) {
      record = await read(service);
      // Gives each record the same starting list, whatever it held, so that one expected result
      // fits them all.
      await service.ask(...withList(record, ["old", "older"]));
    },
  });
  await page.go(typeof address === "string" ? address : address(record));
  if (opens) await page.press(opens(record));
  return Object.assign(page, {
    record,
    type: (value: string) => fireEvent.change(screen.getByLabelText(field), { target: { value } }),
    save: () => page.press(saves, -1),
  });
}

test.each(Object.entries(LISTS))(
  "two people change %s at once, and each one's entries stay",
  async (_, shared) => {
    const { read, list, withList } = shared;
    const page = await openList(shared);
    // Goes straight to the service, so the open form still rests on the two starting entries.
    await page.ask(...withList(page.record, ["old", "older", "theirs"]));
    page.type("old, mine");
    // What the page reads meanwhile isn't what the typed text began from.
    await act(() => page.cache.invalidateQueries());
    await page.save();
    // From old and older, the typed text removes older and adds mine. Applied to the stored old,
    // older and theirs, that leaves old, theirs and mine. Storing the typed text as it is would
    // lose theirs.
    expect(list(await read(page))).toEqual(["old", "theirs", "mine"]);
  },
);
