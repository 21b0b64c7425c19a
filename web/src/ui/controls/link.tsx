import type { ComponentProps } from "react";
import { Link as RouterLink } from "react-router";

interface LinkTarget {
  pathname?: string;
  query?: Record<string, unknown>;
  hash?: string;
}

export interface LinkProps extends Omit<ComponentProps<"a">, "href"> {
  href: string | LinkTarget;
  /** Replaces the current history entry instead of adding one. */
  replace?: boolean;
  prefetch?: unknown;
  scroll?: unknown;
  shallow?: unknown;
}

const URL_SCHEME = /^[a-z][a-z\d+.-]*:/i;

/** A link to a page of the application, or to an external URL that the host opens in the browser. */
export function Link({ href, replace, prefetch, scroll, shallow, ...attributes }: LinkProps) {
  const target = typeof href === "string" ? href : buildUrl(href);
  return URL_SCHEME.test(target) ? (
    <a href={target} {...attributes} />
  ) : (
    <RouterLink to={target} replace={replace} {...attributes} />
  );
}

function buildUrl({ pathname = "", query = {}, hash = "" }: LinkTarget): string {
  const params = Object.entries(query).filter(([, value]) => value !== undefined && value !== null);
  const search = new URLSearchParams(params.map(([name, value]) => [name, String(value)])).toString();
  return pathname + (search && `?${search}`) + hash;
}
