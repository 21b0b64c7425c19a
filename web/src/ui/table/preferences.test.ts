import { beforeEach, expect, test } from "vitest";
import { readTablePrefs, tablePrefsKey, writeTablePrefs } from "./preferences.ts";

const store = (text: string) => localStorage.setItem(tablePrefsKey("t"), text);
beforeEach(() => localStorage.clear());

test.each([
  ["broken JSON", "{", {}],
  ["a list", "[1]", {}],
  ["a number", "3", {}],
  ["an unknown density", '{"density":"dense","hidden":[]}', { hidden: [] }],
  [
    "a list with something else than texts",
    '{"hidden":["price",3],"order":["gone","price"]}',
    { order: ["price"] },
  ],
  ["no sort, by choice", '{"sort":null}', { sort: null }],
  ["a sort in no direction", '{"sort":{"id":"price","dir":"up"}}', {}],
  ["a sort by a column that is gone", '{"sort":{"id":"gone","dir":"asc"}}', {}],
])("reads %s", (_, text, expected) => {
  store(text);
  expect(readTablePrefs("t", ["price"])).toEqual(expected);
});

test("writing changes the given fields only, and undefined removes one", () => {
  store('{"order":["gone"],"sort":null,"density":"compact"}');
  writeTablePrefs("t", { order: undefined, density: "regular" });
  expect(JSON.parse(localStorage.getItem(tablePrefsKey("t"))!)).toEqual({ sort: null, density: "regular" });
});
