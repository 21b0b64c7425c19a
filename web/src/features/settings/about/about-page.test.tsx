/*
 * Tests the About page's update controls and the parser for release notes. The page tests open the
 * page with a bridge whose update listener is captured, push update states into it and then check
 * the buttons and texts. The parser is tested directly, without a page.
 */
import { act, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { UpdateState } from "#shared/ipc.ts";
import { openComponent } from "#testing/open-page.tsx";
import { AboutPage } from "./about-page.tsx";
import { parseReleaseNotes } from "./update-texts.ts";

async function openAbout() {
  // A Set, so that the returned cleanup can remove exactly the listener that was added.
  const listeners = new Set<(state: UpdateState) => void>();
  const page = await openComponent(<AboutPage />, {
    address: "/settings/about",
    // Must happen before the render, or the page would subscribe through the original onChange and
    // push would reach no one.
    beforeRender({ bridge }) {
      bridge.updates.onChange = (listener) => {
        listeners.add(listener);
        return () => listeners.delete(listener);
      };
    },
  });
  const first = await page.bridge.updates.state();
  // Each push starts from the first state, not from the last push, so changes don't carry over.
  // They are spread last and can override the defaults, as latestVersion: null does. act lets
  // React apply the updates before the test goes on.
  const push = (changes: Partial<UpdateState>) =>
    act(() => {
      for (const listener of listeners)
        listener({ ...first, latestVersion: "2.0.0", canDownload: true, canInstall: true, ...changes });
    });
  return { ...page, push };
}

// The lists are complete and in page order, so an extra or moved button fails the test too.
test.each<[Partial<UpdateState>, string[]]>([
  [{ status: "disabled" }, ["Check for updates", "Open the download page"]],
  [{ status: "available" }, ["Check for updates", "Download 2.0.0"]],
  [
    { status: "available", canDownload: false, manualDownloadAvailable: true },
    ["Check for updates", "Download installer"],
  ],
  [{ status: "error", latestVersion: null }, ["Retry"]],
  [{ status: "downloaded" }, ["Check for updates", "Restart to update"]],
])("in the state %j, the buttons are %j", async (state, buttons) => {
  const page = await openAbout();
  page.push(state);
  expect(page.main.getAllByRole("button").map(({ textContent }) => textContent)).toEqual(buttons);
});

test("shows the download's progress, and doesn't interrupt a running task unless the user insists", async () => {
  const page = await openAbout();
  const MB = 1024 * 1024;
  page.push({
    status: "downloading",
    progress: { percent: 42.5, transferred: 10 * MB, total: 100 * MB, bytesPerSecond: 1.5 * MB },
  });
  // getByText throws if the text is missing, so this line is a check in itself.
  page.main.getByText("42.5% · 10.0 MB of 100.0 MB · 1.5 MB/s");

  // The refusal as "busy" makes the page ask before it restarts.
  const install = vi.spyOn(page.bridge.updates, "install").mockResolvedValue({ ok: false, reason: "busy" });
  page.push({ status: "downloaded" });
  await page.user.click(page.main.getByRole("button", { name: "Restart to update" }));
  await screen.findByText("A task is still running. Finish it or restart anyway.");
  // With a busyReason in the state, the click opens the question without calling install. The
  // calls are therefore one false from the first click and one true from "Restart anyway".
  page.push({ status: "downloaded", busyReason: "An upload is running." });
  await page.user.click(page.main.getByRole("button", { name: "Restart to update" }));
  await page.user.click(screen.getByRole("button", { name: "Restart anyway" }));
  expect(install.mock.calls).toEqual([[false], [true]]);
});

test("shows the download page's address if the browser can't be opened", async () => {
  const page = await openAbout();
  page.push({ status: "disabled" });
  await page.user.click(page.main.getByRole("button", { name: "Open the download page" }));
  await screen.findByText("Zanquill couldn't open your browser. Go to www.zanquill.example/download.");
});

test("splits release notes into paragraphs and lists", () => {
  // Covers Windows line ends, both list markers and a blank line, which gives no entry. "-three"
  // has no space after the dash, so it stays a paragraph.
  expect(parseReleaseNotes("New\r\n- one\r\n* two\r\n\r\n-three")).toEqual([
    { text: "New" },
    { items: ["one", "two"] },
    { text: "-three" },
  ]);
});
