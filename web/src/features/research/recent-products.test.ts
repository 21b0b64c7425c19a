/*
 * Checks the list of recent products through its two hooks and local storage: order, limit,
 * clearing, and the reading of damaged text. Storage is emptied before each test, so no list
 * carries over.
 */
import { act, renderHook } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { useRecentProducts, useRecordRecentProduct } from "./recent-products.ts";

const KEY = "zq-recent-products";
const createProduct = (asin: string, title: string | null = null) => ({ asin, title, brand: null });
const getShownAsins = () => renderHook(() => useRecentProducts()[0].map(({ asin }) => asin)).result.current;

beforeEach(() => localStorage.clear());

test("lists up to eight opened products, newest first and without duplicates", () => {
  // Fixes the clock, so the recorded `at` can be compared with an exact number.
  vi.setSystemTime(5);
  const { rerender } = renderHook((it) => useRecordRecentProduct(it), { initialProps: createProduct("A1") });
  // Opening A1 to A9 makes nine products, so A1 drops out. Opening A3 again moves it to the front
  // with its new title and leaves the others in order.
  for (const n of [2, 3, 4, 5, 6, 7, 8, 9]) rerender(createProduct(`A${n}`));
  rerender(createProduct("A3", "Now with a title"));
  vi.useRealTimers();

  const { result } = renderHook(() => useRecentProducts());
  const [list, clear] = result.current;
  expect(list.map(({ asin }) => asin)).toEqual(["A3", "A9", "A8", "A7", "A6", "A5", "A4", "A2"]);
  expect(list[0]).toEqual({ ...createProduct("A3", "Now with a title"), at: 5 });

  act(clear);
  expect(result.current[0]).toEqual([]);
  expect(localStorage.getItem(KEY)).toBeNull();
});

test.each([
  ["invalid JSON", "{", []],
  ["an object instead of a list", `{"asin":"A1","at":1}`, []],
  ["broken entries", `[null,{"asin":"A1"},{"asin":2,"at":1},{"asin":"A3","at":1}]`, ["A3"]],
  ["too many entries", JSON.stringify([..."123456789"].map((asin) => ({ asin, at: 1 }))), [..."12345678"]],
])("reads a stored text with %s", (_what, text, asins) => {
  localStorage.setItem(KEY, text);
  expect(getShownAsins()).toEqual(asins);
});
