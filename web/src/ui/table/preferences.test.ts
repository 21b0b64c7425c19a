/*
 * Checks that damaged or outdated settings in `localStorage` are dropped one by one when read, and
 * that a write merges with what is saved.
 */
import { beforeEach, expect, test } from "vitest";
import { readTablePrefs, tablePrefsKey, writeTablePrefs } from "./preferences.ts";

const storePrefs = (text: string) => localStorage.setItem(tablePrefsKey("t"), text);
beforeEach(() => localStorage.clear());

test.each([
  ["broken JSON", "{", {}],
  ["a list", "[1]", {}],
  ["a number", "3", {}],
  ["an unknown density", '{"density":"dense","hidden":[]}', { hidden: [] }],
  ["a list that contains a number", '{"hidden":["price",3],"order":["gone","price"]}', { order: ["price"] }],
  ["a sort that the user turned off", '{"sort":null}', { sort: null }],
  ["a sort with an unknown direction", '{"sort":{"id":"price","dir":"up"}}', {}],
  ["a sort by a column that no longer exists", '{"sort":{"id":"gone","dir":"asc"}}', {}],
])("reads %s", (_, text, expected) => {
  storePrefs(text);
  // With "price" as the only known column, "gone" is filtered out of `order`, but the number 3
  // discards the whole `hidden` list.
  expect(readTablePrefs("t", ["price"])).toEqual(expected);
});

test("changes only the given settings, and removes those that are undefined", () => {
  storePrefs('{"order":["gone"],"sort":null,"density":"compact"}');
  // The undefined `order` overwrites the saved one in the merge, and `JSON.stringify` then leaves
  // it out.
  writeTablePrefs("t", { order: undefined, density: "regular" });
  expect(JSON.parse(localStorage.getItem(tablePrefsKey("t"))!)).toEqual({ sort: null, density: "regular" });
});
