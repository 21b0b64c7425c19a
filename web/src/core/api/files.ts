/** Matches control characters. */
const CONTROL_CHARACTERS = /[^ -~\u0080-\uffff]/g;

/** Matches one `; name=value` parameter of a header. The value is in group 2 if it's quoted, or else in group 3. */
const PARAMETER = /;([^;=]*)(?:=\s*(?:"((?:\\.|[^"\\])*)"?[^;]*|([^;]*)))?/g;

function parseHeaderParams(header: string): Map<string, string> {
  const params = new Map<string, string>();
  for (const [, rawName = "", quoted, plain] of header.matchAll(PARAMETER)) {
    const name = rawName.trim().toLowerCase();
    const value = quoted?.replace(/\\(.)/g, "$1") ?? plain?.trim();
    if (value !== undefined && !params.has(name)) params.set(name, value);
  }
  return params;
}

/** Decodes the extended notation: charset'language'percent-encoded value. */
function decodeExtended(value: string): string | null {
  const parts = /^(?<charset>[^']*)'[^']*'(?<encoded>.*)$/.exec(value)?.groups;
  const { charset = "", encoded = "" } = parts ?? {};
  switch (charset.trim().toLowerCase()) {
    case "":
    case "utf-8":
      try {
        return decodeURIComponent(encoded);
      } catch {
        return null;
      }
    case "iso-8859-1":
    case "latin1":
      return encoded.replace(/%([0-9a-f]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16)));
    default:
      return null;
  }
}

function cleanFileName(name: string): string | null {
  const clean = name.replace(CONTROL_CHARACTERS, "").replace(/[/\\]/g, "_").trim();
  return clean === "" || clean === "." || clean === ".." ? null : clean;
}

/** Returns the file name from a `Content-Disposition` header, without unsafe characters. */
export function fileNameFromDisposition(header: string | null): string | null {
  if (!header) return null;
  const params = parseHeaderParams(header);
  const name = decodeExtended(params.get("filename*") ?? "") || params.get("filename");
  return name ? cleanFileName(name) : null;
}

interface DownloadOptions {
  /** The toast to show once the file is saved. */
  successMessage?: string;
  shouldRevokeNow?: boolean;
}

/** Downloads a file. The window asks the user where to save it. If the file isn't saved, a toast says so. */
export function downloadBlob(
  blob: Blob,
  fileName: string,
  { successMessage, shouldRevokeNow = false }: DownloadOptions = {},
): void {
  const url = URL.createObjectURL(blob);
  const link = document.createElement("a");
  link.href = url;
  link.download = fileName;
  link.rel = "noopener";
  document.body.append(link);
  link.click();
  link.remove();
  if (shouldRevokeNow) URL.revokeObjectURL(url);
  else setTimeout(() => URL.revokeObjectURL(url), 1000);
  void showDownloadResult(url, fileName, successMessage);
}

async function showDownloadResult(
  url: string,
  fileName: string,
  successMessage: string | undefined,
): Promise<void> {
  // If the host can't say, assume that the file was saved.
  const wasSaved = (await globalThis.zanquill?.shell.wasSaved(url).catch(() => true)) ?? true;
  const { toast } = await import("sonner");
  const id = `file:${fileName}`;
  if (!wasSaved) toast("The file wasn't saved.", { id });
  else if (successMessage) toast.success(successMessage, { id });
  else toast.dismiss(id);
}
