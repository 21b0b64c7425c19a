import { QueryClientProvider } from "@tanstack/react-query";
import { fireEvent, render, screen } from "@testing-library/react";
import { Link, MemoryRouter } from "react-router";
import { toast } from "sonner";
import { beforeEach, expect, test, vi } from "vitest";
import { ApiError } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { CatalogItem, ProductSearchResult } from "#core/api/records/research.ts";
import { createQueryClient } from "#core/session/query-client.ts";
import { compareBasket } from "#frame/compare/compare-basket.ts";
import { ProductResearchPage } from "./product-research-page.tsx";

vi.mock("#core/api/endpoints.ts", async (original) => ({
  ...(await original<object>()),
  endpoints: {
    searchProducts: vi.fn(),
    runSearch: vi.fn(),
    savedItems: vi.fn(async () => []),
    workspaces: vi.fn(async () => []),
  },
}));
const service = vi.mocked(endpoints);
const NOT_RUN = new ApiError("not_found", 404, "Not found", { detail: { code: "not_run" } });

const item = (changes: Partial<CatalogItem> = {}): CatalogItem => ({
  asin: "B0SB000001",
  title: "Desk lamp",
  brand: null,
  category: null,
  package_quantity: 1,
  image_urls: [],
  provenance: { status: "live", source: "catalog", as_of: null, confidence: null, note: null },
  ...changes,
});
const result = (...items: CatalogItem[]): ProductSearchResult => ({
  query: "lamp",
  normalized: "lamp",
  detected_type: "KEYWORD",
  source: "catalog",
  items,
});

beforeEach(() => {
  vi.clearAllMocks();
  service.searchProducts.mockRejectedValue(NOT_RUN);
});

const open = (address: string) =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <QueryClientProvider client={createQueryClient()}>
        <ProductResearchPage />
        <Link to="/research?q=mug">Elsewhere</Link>
      </QueryClientProvider>
    </MemoryRouter>,
  );

function search(text: string) {
  const field = screen.getByRole<HTMLInputElement>("textbox");
  fireEvent.change(field, { target: { value: text } });
  fireEvent.submit(field.form!);
}

const selectionOf = ({ value, selectionStart, selectionEnd }: HTMLInputElement) =>
  value.slice(selectionStart!, selectionEnd!);

test("a search's answer stays when the read of what was stored before it comes later", async () => {
  const read = Promise.withResolvers<ProductSearchResult>();
  service.searchProducts.mockReturnValue(read.promise);
  service.runSearch.mockResolvedValue(result(item()));
  open("/research");
  search("lamp");
  await screen.findByText("1 result for “lamp”");
  expect(service.searchProducts).toHaveBeenCalledOnce();
  read.reject(NOT_RUN);
  await new Promise((resolve) => setTimeout(resolve, 20));
  screen.getByText("1 result for “lamp”");
});

test("the field stays for the next scan, and starts afresh with a query from elsewhere", async () => {
  service.runSearch.mockResolvedValue(result(item()));
  open("/research");
  const field = screen.getByRole<HTMLInputElement>("textbox");
  search("desk  lamp");
  await screen.findByText("1 result for “desk lamp”");
  expect(screen.getByRole("textbox")).toBe(field);
  field.blur();
  fireEvent.keyDown(document.body, { key: "4" });
  expect(document.activeElement).toBe(field);
  expect(selectionOf(field)).toBe("desk lamp");

  fireEvent.click(screen.getByText("Elsewhere"));
  await screen.findByDisplayValue("mug");
});

test("a query from elsewhere asks Amazon only when told to", async () => {
  service.runSearch.mockResolvedValue(result());
  open("/research?q=lamp&id_type=KEYWORD");
  const button = await screen.findByRole("button", { name: "Search Amazon" });
  expect(service.runSearch).not.toHaveBeenCalled();
  fireEvent.click(button);
  await screen.findByText("No products match “lamp”");
  expect(service.runSearch.mock.calls).toEqual([["lamp", "KEYWORD"]]);
});

test("a failed search can be sent again", async () => {
  service.runSearch.mockRejectedValueOnce(new ApiError("server", 500, "Down"));
  open("/research");
  search("lamp");
  service.runSearch.mockResolvedValue(result(item()));
  fireEvent.click(await screen.findByRole("button", { name: "Try again" }));
  await screen.findByText("1 result for “lamp”");
});

test("the details say what isn't known, and prefer the main category's rank", async () => {
  const ranks = [
    { rank: 7, category: "Lamps", is_root: false },
    { rank: 1200, category: "Home", is_root: true },
  ];
  const items = [item({ package_quantity: null }), item({ asin: "B0SB000002", sales_ranks: ranks })];
  service.searchProducts.mockResolvedValue(result(...items));
  open("/research?q=lamp");
  const details = async (asin: string) => {
    fireEvent.click(await screen.findByRole("button", { name: `Show details for ${asin}` }));
    return screen.getByRole("heading", { name: `Details: ${asin}` }).closest("aside")!.textContent;
  };
  expect(await details("B0SB000001")).toMatch(/PackUnknown.*Unknown: no rank reported/);
  expect(await details("B0SB000002")).toMatch(/Pack1-pack.*#1,200 in Home/);
});

test("a full basket takes no seventh product", async () => {
  const error = vi.spyOn(toast, "error");
  for (const n of "123456") compareBasket.add(`A${n}`);
  service.searchProducts.mockResolvedValue(result(item()));
  open("/research?q=lamp");
  fireEvent.contextMenu(await screen.findByRole("row", { name: /Desk lamp/ }));
  fireEvent.click(await screen.findByRole("menuitem", { name: "Add to compare" }));
  expect(error).toHaveBeenCalledWith("Compare holds up to 6 products");
  expect(sessionStorage.getItem("zq.compare.v1")).not.toContain("B0SB000001");
});
