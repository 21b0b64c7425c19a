/** The keys that open a page when pressed after "g". */
export const GO_TO_KEYS: Readonly<Record<string, string>> = {
  o: "/",
  r: "/research",
  f: "/keepa",
  l: "/leads",
  w: "/watchlists",
  u: "/ungating",
  i: "/inventory",
  p: "/profit-analytics",
  a: "/alerts",
  s: "/settings",
  c: "/calculator",
  k: "/assistant",
};

export const GO_TO_KEY_OF: ReadonlyMap<string, string> = new Map(
  Object.entries(GO_TO_KEYS).map(([key, href]) => [href, key]),
);
