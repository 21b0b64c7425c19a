/** Opens an address in the system's browser; without the host around, in place of the page. */
export function openExternalLink(url: string): void {
  const shell = globalThis.zanquill?.shell;
  // The host opens web and mail addresses only, and says nothing of others.
  if (shell) void shell.openExternal(url).catch(() => {});
  else window.location.assign(url);
}
