import { fireEvent, renderHook } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { useAnchorLinks } from "./anchor-links.ts";

const scrollTo = vi.spyOn(window, "scrollTo").mockImplementation(() => {});

beforeEach(() => {
  scrollTo.mockClear();
  document.documentElement.style.setProperty("--app-header-h", "56px");
  document.body.innerHTML = `<a></a><h2 id="café" tabindex="-1"></h2><h2 id="/x"></h2>`;
  vi.spyOn(document.querySelector("h2")!, "getBoundingClientRect").mockReturnValue({ top: 500 } as DOMRect);
  renderHook(useAnchorLinks);
});

/** Whether the click was taken over. */
function click(href: string, { target = "", ...init }: MouseEventInit & { target?: string } = {}): boolean {
  const link = document.querySelector("a")!;
  link.setAttribute("href", href);
  link.target = target;
  let taken = false;
  const last = (event: Event) => {
    taken = event.defaultPrevented;
    event.preventDefault();
  };
  document.addEventListener("click", last, { once: true });
  fireEvent.click(link, init);
  return taken;
}

test("a section opens below the header and takes the focus", () => {
  expect(click("#caf%C3%A9")).toBe(true);
  expect(scrollTo).toHaveBeenCalledWith(expect.objectContaining({ top: 500 - 56 - 12 }));
  expect(document.activeElement?.id).toBe("café");
});

test.each([
  ["#", {}],
  ["#/x", {}],
  ["#gone", {}],
  ["#caf%C3", {}],
  ["#café", { ctrlKey: true }],
  ["#café", { button: 1 }],
  ["#café", { target: "_blank" }],
])("%s with %j stays an ordinary link", (href, init) => {
  expect(click(href, init)).toBe(false);
  expect(scrollTo).not.toHaveBeenCalled();
});
