import { act, renderHook } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { setDensitySetting, useDensitySetting } from "./density.ts";

beforeEach(() => localStorage.clear());

const current = () => renderHook(() => useDensitySetting()).result.current;

test("uses the saved density, and ignores an unknown one", () => {
  localStorage.setItem("zq-density", "comfortable");
  expect(current()).toBe("comfortable");
  localStorage.setItem("zq-density", "dense");
  expect(current()).toBe("auto");
});

test("uses a choice that couldn't be saved until another one is saved", () => {
  const refuse = vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new Error("full");
  });
  act(() => setDensitySetting("compact"));
  expect(current()).toBe("compact");
  refuse.mockRestore();
  act(() => setDensitySetting("regular"));
  localStorage.clear();
  expect(current()).toBe("auto");
});
