/*
 * Tests the density setting through its hook, with storage that is cleared before each test.
 */
import { act, renderHook } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { setDensitySetting, useDensitySetting } from "./density.ts";

beforeEach(() => localStorage.clear());

const getCurrentDensity = () => renderHook(() => useDensitySetting()).result.current;

test("uses the saved density, and ignores an unknown one", () => {
  localStorage.setItem("zq-density", "comfortable");
  expect(getCurrentDensity()).toBe("comfortable");
  localStorage.setItem("zq-density", "dense");
  expect(getCurrentDensity()).toBe("auto");
});

test("uses a choice that couldn't be saved until another one is saved", () => {
  const setItem = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new Error("full");
  });
  act(() => setDensitySetting("compact"));
  expect(getCurrentDensity()).toBe("compact");
  setItem.mockRestore();
  act(() => setDensitySetting("regular"));
  // Shows that the second save dropped the "compact" kept in memory. If it were still there, it
  // would win over the empty storage, and the result wouldn't be "auto".
  localStorage.clear();
  expect(getCurrentDensity()).toBe("auto");
});
