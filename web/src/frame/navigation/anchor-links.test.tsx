/*
 * Sends real click events through the hook's document listener and checks which ones it handles.
 * The page is rebuilt for each test, with a fixed header height and heading position.
 */
import { fireEvent, renderHook } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import { useAnchorLinks } from "./anchor-links.ts";

const scrollTo = vi.spyOn(window, "scrollTo").mockImplementation(() => {});

beforeEach(() => {
  scrollTo.mockClear();
  document.documentElement.style.setProperty("--app-header-h", "56px");
  // The second heading exists so that "#/x" is left alone because of its slash, not because its
  // target is missing.
  document.body.innerHTML = `<a></a><h2 id="café" tabindex="-1"></h2><h2 id="/x"></h2>`;
  vi.spyOn(document.querySelector("h2")!, "getBoundingClientRect").mockReturnValue({ top: 500 } as DOMRect);
  renderHook(useAnchorLinks);
});

/** Returns whether the click was handled. */
function click(href: string, { target = "", ...init }: MouseEventInit & { target?: string } = {}): boolean {
  const link = document.querySelector("a")!;
  link.setAttribute("href", href);
  link.target = target;
  let isHandled = false;
  // Runs in the bubble phase, after the hook's capturing listener. It notes the result first, then
  // cancels the click so that the test page doesn't navigate.
  const lastListener = (event: Event) => {
    isHandled = event.defaultPrevented;
    event.preventDefault();
  };
  document.addEventListener("click", lastListener, { once: true });
  fireEvent.click(link, init);
  return isHandled;
}

test("a link to a section scrolls it below the header and focuses it", () => {
  expect(click("#caf%C3%A9")).toBe(true);
  // The heading is at 500, the header takes 56 and the gap 12, so the page scrolls to 432.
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
])("leaves a click on %s with %j to the browser", (href, init) => {
  expect(click(href, init)).toBe(false);
  expect(scrollTo).not.toHaveBeenCalled();
});
