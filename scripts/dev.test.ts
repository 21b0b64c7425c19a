/*
 * Occupies the port from the development server's configuration, and checks that the server then
 * starts on a different one.
 */
import { once } from "node:events";
import { createServer } from "node:net";
import { join } from "node:path";
import { createServer as createPageServer } from "vite";
import { expect, test } from "vitest";

test("the development server uses another port if its own is taken", async () => {
  const root = join(import.meta.dirname, "..");
  const server = await createPageServer({
    root: `${root}/web`,
    configFile: `${root}/vite.config.ts`,
    cacheDir: `${root}/.cache/dev-test`,
    logLevel: "silent",
    optimizeDeps: { noDiscovery: true },
  });
  const { port, host } = server.config.server;
  const other = createServer().listen(port, host as string);
  // Another program may already use the port.
  await once(other, "listening").catch(() => {});
  try {
    await server.listen();
    // The slash ends the port in the pattern, so that with port 80, for example, a URL with port
    // 8001 doesn't count as a match.
    expect(server.resolvedUrls?.local[0]).not.toContain(`:${port}/`);
  } finally {
    await server.close();
    other.close();
  }
});
