/*
 * Visits every route of the web application in two layouts and checks each page for errors,
 * sideways scrolling and accessibility. The routes come from the page files on disk, so a new page
 * is included automatically, but one with a parameter also needs an entry in PARAMETERS. For each
 * route, getAddress fills in the parameter, navigateTo runs in the page until it is still, and a
 * single comparison reports all findings.
 */
import { globSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { beforeAll, describe, test } from "vitest";
import { PEOPLE, WORKSPACES } from "#service/kernel/service.ts";
import type { RunningService } from "#service/server.ts";
import { EXAMPLE_PRODUCT } from "#service/world/products.ts";
import { findAccessibilityProblems } from "./accessibility.ts";
import { openDemo } from "./demo.ts";

/** The route of every page module, such as "/sellers/[seller]". */
const ROUTES = globSync("**/page.tsx", { cwd: join(import.meta.dirname, "../../web/src/app/(app)") })
  .map((file) => `/${file.split(/[\\/]/).slice(0, -1).join("/")}`)
  .sort();

/** For each route, a function that returns a value for the route's parameter. */
const PARAMETERS: Record<string, (service: RunningService) => string | Promise<string>> = {
  "/research/[asin]": () => EXAMPLE_PRODUCT.asin,
  "/brands/[brand]": (service) => getAnyProduct(service).brand,
  "/sellers/[seller]": ({ control }) => control.service.world.sellers[1]!.id,
  "/competitors/[id]": (service) => fetchFirstId(service, "/keepa/competitors"),
  "/repricer/listings/[id]": (service) => fetchFirstId(service, "/repricer/dashboard", "settings_id"),
  "/shipments/[id]": (service) => fetchFirstId(service, "/shipments"),
};

const getAnyProduct = ({ control }: RunningService) => control.service.world.products[0]!;

/** Returns the id of the first record in a list, or a random one if the service doesn't have this list. */
async function fetchFirstId({ origin }: RunningService, path: string, key = "id"): Promise<string> {
  const signIn = await fetch(`${origin}/api/v1/auth/dev-token`, {
    method: "POST",
    body: JSON.stringify(PEOPLE.owner),
  });
  const authorization = `Bearer ${(await signIn.json()).access_token}`;
  const response = await fetch(`${origin}/api/v1${path}`, {
    headers: { authorization, "x-organization-id": WORKSPACES.live.id },
  });
  if (response.status === 404) return crypto.randomUUID();
  const body = await response.json();
  // The response is the list itself, or an object that contains it.
  const lists = [body, ...Object.values(body)].filter(Array.isArray);
  // An empty list has no first record and is skipped, as is a list whose first record lacks the
  // key.
  const list = lists.find(([firstRecord]) => firstRecord?.[key]);
  if (!list) throw new Error(`${path} has no record with this key`);
  return list[0][key];
}

async function getAddress(route: string, service: RunningService): Promise<string> {
  if (!route.includes("[")) return route;
  const value = await PARAMETERS[route]?.(service);
  if (!value) throw new Error(`PARAMETERS has no value for ${route}`);
  // Replaces everything from the first to the last bracket, so a route can have only one
  // parameter. Encoding keeps a value such as "A/B" in one segment, as A%2FB.
  return route.replace(/\[.*\]/, encodeURIComponent(value));
}

/**
 * Runs in the page. Navigates in the same way as the Back button, and waits until nothing loads, changes or
 * moves anymore.
 */
async function navigateTo(address: string): Promise<void> {
  const STILL_MS = 200;
  const deadline = performance.now() + 45_000;
  const findHeading = () => document.querySelector("#main h1");
  // The old heading stays until the new page renders, so it must not count as the new one. If the
  // address is already open, the same heading may remain.
  const previousHeading = location.pathname === address ? null : findHeading();
  let changedAt = performance.now();
  const observer = new MutationObserver(() => {
    changedAt = performance.now();
  });
  observer.observe(document.body, { childList: true, subtree: true });
  // Adding a history entry doesn't fire popstate, so the event is sent by hand.
  history.pushState({ idx: history.length }, "", address);
  dispatchEvent(new PopStateEvent("popstate"));
  // Ignores animations that repeat forever, because waiting for them would never end.
  const isMoving = (it: Animation) =>
    it.playState === "running" && it.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
  while (
    performance.now() - changedAt < STILL_MS ||
    !findHeading() ||
    findHeading() === previousHeading ||
    document.querySelector("[aria-busy=true]") ||
    document.getAnimations().some(isMoving)
  ) {
    // This limit is well below the test timeout, so a stuck page fails with a clear message.
    if (performance.now() > deadline) throw new Error("The page has no heading, or doesn't stop changing");
    await new Promise((resolve) => setTimeout(resolve, 25));
  }
  observer.disconnect();
}

/**
 * Returns 0 if the content fits, or 16 if it is 1040 pixels wide in a window of 1024.
 */
const measureSidewaysScroll = (page: Page) =>
  page.evaluate(() => document.documentElement.scrollWidth - document.documentElement.clientWidth);

describe.concurrent.each([
  ["sleek", "dark"],
  ["aura", "light"],
])("in the %s layout, %s, at 1024 px", (layout, theme) => {
  // Each layout has its own window and error list, because the two groups run at the same time.
  const demo = openDemo();
  const errors: string[] = [];

  beforeAll(async () => {
    const { page } = demo;
    await page.setViewportSize({ width: 1024, height: 700 });
    await page.emulateMedia({ reducedMotion: "reduce" });
    await page.evaluate((stored) => void Object.assign(localStorage, stored), {
      "zq-ui-layout": JSON.stringify({ layout, changedAt: Date.now(), synced: false }),
      "zq-theme": theme,
    });
    await page.reload();
    await page.locator("#main h1").waitFor();
    // Added after the reload, so errors from the first start aren't blamed on a route.
    page.on("pageerror", (error) => errors.push(error.stack ?? error.message));
    page.on("console", (message) => {
      // Ignore images that failed to load, because other hosts aren't available here.
      if (message.type() === "error" && !message.text().startsWith("Failed to load resource"))
        errors.push(message.text());
    });
  });

  // The routes of one layout run one after another, because they share its page and error list.
  test.for(ROUTES)("%s has no errors and is accessible", { concurrent: false }, async (route, { expect }) => {
    const { page, service } = demo;
    await page.evaluate(navigateTo, await getAddress(route, service));
    // The properties are evaluated in order, so errors raised during the other checks are
    // included. Taking them out of the list lets the next route start with none.
    expect({
      layout: (await page.locator("html").getAttribute("data-ui")) === "aura" ? "aura" : "sleek",
      failures: await page.locator("[data-slot=state-block][data-tone=danger]").allInnerTexts(),
      sidewaysScroll: await measureSidewaysScroll(page),
      accessibility: await findAccessibilityProblems(page),
      errors: errors.splice(0),
    }).toEqual({ layout, failures: [], sidewaysScroll: 0, accessibility: [], errors: [] });
  });
});
