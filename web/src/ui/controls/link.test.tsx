/*
 * Checks the href that Link renders: strings stay as they are, while objects become a path, an
 * encoded query and a hash. An undefined parameter is dropped, a space becomes "+", and an
 * uppercase scheme still counts as external.
 */
import { render, screen } from "@testing-library/react";
import { MemoryRouter } from "react-router";
import { expect, test } from "vitest";
import { Link, type LinkProps } from "./link.tsx";

test.each<[LinkProps["href"], string]>([
  ["/products?tab=open", "/products?tab=open"],
  [{ pathname: "/leads", query: { stage: "new", page: undefined } }, "/leads?stage=new"],
  [{ pathname: "/leads", query: { q: "a b&c", page: 2 }, hash: "#top" }, "/leads?q=a+b%26c&page=2#top"],
  ["mailto:help@example.com", "mailto:help@example.com"],
  ["HTTPS://example.com/a", "HTTPS://example.com/a"],
])("%j links to %s", (href, target) => {
  render(
    <MemoryRouter>
      <Link href={href}>Go</Link>
    </MemoryRouter>,
  );
  expect(screen.getByText("Go").getAttribute("href")).toBe(target);
});
