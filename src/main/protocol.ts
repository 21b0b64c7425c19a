import { readFile } from "node:fs/promises";
import { extname, posix, resolve, sep } from "node:path";

export const APP_SCHEME = "app";
const APP_HOST = "zanquill";
export const APP_ORIGIN = `${APP_SCHEME}://${APP_HOST}`;

/** Amazon's servers for product images, the only external content that the page may show. */
export const IMAGE_HOSTS = ["m.media-amazon.com", "images-na.ssl-images-amazon.com"];

const HTML = "text/html; charset=utf-8";
const MIME: Record<string, string> = {
  ".html": HTML,
  ".js": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".ico": "image/x-icon",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".json": "application/json",
  ".map": "application/json",
};

/**
 * The page's Content Security Policy. A development server gets the same rights as the application's own
 * origin.
 */
export function rendererCsp(devOrigin: string | null): string {
  const devOrigins = devOrigin ? [devOrigin] : [];
  const webSocketOrigins = devOrigins.map((origin) => origin.replace(/^http/, "ws"));
  const imageOrigins = IMAGE_HOSTS.map((host) => `https://${host}`);
  const directives: [string, ...string[]][] = [
    ["default-src", "'self'", ...devOrigins],
    ["script-src", "'self'", ...devOrigins],
    ["style-src", "'self'", ...devOrigins, "'unsafe-inline'"],
    ["img-src", "'self'", ...devOrigins, "data:", "blob:", ...imageOrigins],
    ["font-src", "'self'", ...devOrigins, "data:"],
    ["connect-src", "'self'", ...devOrigins, ...webSocketOrigins],
    ["object-src", "'none'"],
    ["frame-src", "'none'"],
    ["worker-src", "'self'", "blob:"],
    ["base-uri", "'none'"],
    ["form-action", "'none'"],
    ["frame-ancestors", "'none'"],
  ];
  return directives.map((directive) => directive.join(" ")).join("; ");
}

/** Returns the file for a URL path, or null if it is outside the folder. */
export function resolveAsset(root: string, path: string): string | null {
  let decodedPath: string;
  try {
    decodedPath = decodeURIComponent(path);
  } catch {
    return null;
  }
  if (decodedPath.includes("\0")) return null;
  const folder = resolve(root);
  const file = resolve(folder, `.${posix.normalize(`/${decodedPath.replaceAll("\\", "/")}`)}`);
  return file === folder || file.startsWith(folder + sep) ? file : null;
}

/**
 * Returns a file of the page, or `index.html` for an in-app route. A route can look like a file name too, for
 * example "/brands/a.js".
 */
export async function serveAsset(
  root: string,
  url: string,
  csp: string,
  isDocument: boolean,
): Promise<Response> {
  const headers = {
    "Content-Security-Policy": csp,
    "X-Content-Type-Options": "nosniff",
    "Cross-Origin-Opener-Policy": "same-origin",
    "Referrer-Policy": "no-referrer",
  };
  const createNotFoundResponse = () => new Response("Not found", { status: 404, headers });
  const createFileResponse = async (file: string, type: string) =>
    new Response(await readFile(file), { headers: { ...headers, "Content-Type": type } });

  const serveIndex = () => createFileResponse(resolve(root, "index.html"), HTML);

  if (isDocument) return serveIndex();
  const file = resolveAsset(root, new URL(url).pathname);
  if (!file) return createNotFoundResponse();
  const extension = extname(file);
  if (extension) {
    try {
      return await createFileResponse(file, MIME[extension] ?? "application/octet-stream");
    } catch {
      // Return a 404 for missing scripts and images, not the HTML of a page.
      if (extension in MIME && extension !== ".html") return createNotFoundResponse();
    }
  }
  return serveIndex();
}

/** Handles requests to the application's own scheme. */
export const createAppHandler = (root: string, csp: string) => async (url: string, isDocument: boolean) => {
  const { protocol, host } = new URL(url);
  return `${protocol}//${host}` === APP_ORIGIN
    ? serveAsset(root, url, csp, isDocument)
    : new Response("Not found", { status: 404 });
};
