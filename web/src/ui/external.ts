/** Opens a URL in the system's browser, or in place of the current page if there is no host. */
export function openExternalLink(url: string): void {
  const shell = globalThis.zanquill?.shell;
  // The host only opens web and email links, and ignores everything else.
  if (shell) void shell.openExternal(url).catch(() => {});
  else window.location.assign(url);
}
