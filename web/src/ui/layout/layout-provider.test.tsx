/*
 * Switches the layout under a mounted `LayoutProvider` and checks that the proxies from `byLayout`
 * follow it while the query cache is left alone. The screen uses a component, a class string, an
 * object and a function, one for each kind of argument.
 */
import { QueryClient, QueryClientProvider, useQuery } from "@tanstack/react-query";
import { act, render, screen } from "@testing-library/react";
import { expect, test } from "vitest";
import { mergeClasses } from "../merge-classes.ts";
import { byLayout } from "./by-layout.tsx";
import { LayoutProvider } from "./layout-provider.tsx";
import { chooseLayout } from "./store.ts";

/**
 * Also serves as the query's data: the first request shows "1 rows", and a second one would show
 * 2.
 */
let requestCount = 0;
const Title = byLayout(
  ({ name }: { name: string }) => <h1>{name} in sleek</h1>,
  ({ name }: { name: string }) => <h1>{name} in aura</h1>,
);
const LOOK = byLayout("border", "rounded");
const TEXTS = byLayout({ open: "Open" }, { open: "Show" });
const formatCount = byLayout(
  (rows: number) => `${rows} rows`,
  (cards: number) => `${cards} cards`,
);

function Screen() {
  const { data } = useQuery({ queryKey: ["leads"], queryFn: async () => ++requestCount });
  return (
    <div data-testid="screen" className={mergeClasses("p-2", LOOK)}>
      <Title name="Leads" /> {TEXTS.open} {Object.keys(TEXTS)} {formatCount(data ?? 0)}
    </div>
  );
}

test("changing the layout updates everything without loading the data again", async () => {
  // With a stale time of 0, a recreated page would normally load again, so only the provider's
  // temporary options keep the count at 1.
  const cache = new QueryClient({ defaultOptions: { queries: { staleTime: 0 } } });
  render(
    <QueryClientProvider client={cache}>
      <LayoutProvider>
        <Screen />
      </LayoutProvider>
    </QueryClientProvider>,
  );
  const getScreen = () => screen.getByTestId("screen");
  await screen.findByText(/1 rows/);
  expect(getScreen().textContent).toBe("Leads in sleek Open open 1 rows");

  await act(async () => chooseLayout("aura"));
  expect(getScreen().textContent).toBe("Leads in aura Show open 1 cards");
  expect(getScreen().className).toBe("p-2 rounded");
  expect(requestCount).toBe(1);
  // The temporary options must be gone after the switch, or later pages wouldn't refresh stale
  // data.
  expect(cache.getDefaultOptions()).toEqual({ queries: { staleTime: 0 } });
});
