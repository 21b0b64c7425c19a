import { act, renderHook } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { setDensitySetting, useDensitySetting } from "./density.ts";

beforeEach(() => localStorage.clear());

const current = () => renderHook(() => useDensitySetting()).result.current;

test("follows what is stored, by whatever window, and takes an unknown text for none", () => {
  localStorage.setItem("zq-density", "comfortable");
  expect(current()).toBe("comfortable");
  localStorage.setItem("zq-density", "dense");
  expect(current()).toBe("auto");
});

test("a choice that storage refuses counts until another is stored", () => {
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
