import type { ApiRequest, ApiRequestBody, FormPart } from "#shared/ipc.ts";
import { DIRECT_UPLOAD_THRESHOLD, MAX_UPLOAD_BYTES, type UserErrorName } from "#shared/limits.ts";
import type { ApiFetchInit } from "./client.ts";
import { desktopBridge } from "./desktop-bridge.ts";

const MIB = 1024 * 1024;
/** A response with one of these statuses can't have a body. */
const STATUSES_WITHOUT_BODY = [204, 205, 304];

const createAbortError = () => new DOMException("The request was cancelled.", "AbortError");

function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw createAbortError();
}

const createUploadError = (message: string) =>
  Object.assign(new Error(message), { name: "UploadRejected" satisfies UserErrorName });

let requestCount = 0;

/** Returns an ID for a call to the host. It is needed to cancel the call. */
function newRequestId(): string {
  requestCount = (requestCount + 1) % 1_000_000_000;
  const random =
    globalThis.crypto?.randomUUID?.().replaceAll("-", "").slice(0, 16) ??
    Math.random().toString(36).slice(2, 12).padEnd(10, "0");
  return `r${requestCount.toString(36)}_${random}`;
}

/** Replaces `fetch` for the API client, and sends the request through the host. */
export async function bridgeFetch(url: string, options: Partial<ApiFetchInit> = {}): Promise<Response> {
  const { signal } = options;
  throwIfAborted(signal);
  const headers = Object.fromEntries(
    Object.entries(options.headers ?? {}).map(([name, value]) => [name.toLowerCase(), value]),
  );
  delete headers.authorization;

  const workspaceId = headers["x-organization-id"] ?? null;
  const content =
    options.body instanceof FormData
      ? await stageLargeFiles(options.body, workspaceId, signal)
      : options.body;
  const body = await toIpcBody(content);
  throwIfAborted(signal);

  const requestId = newRequestId();
  const method = (options.method ?? "GET").toUpperCase() as ApiRequest["method"];
  const response = await cancelOnAbort(
    desktopBridge().api.request({ method, url, requestId, headers, body }),
    signal,
    requestId,
  );
  return new Response(STATUSES_WITHOUT_BODY.includes(response.status) ? null : response.body, response);
}

/** Stops waiting for a call when the signal aborts, and asks the host to cancel it. */
function cancelOnAbort<T>(call: Promise<T>, signal: AbortSignal | undefined, requestId: string): Promise<T> {
  if (!signal) return call;
  return new Promise<T>((resolve, reject) => {
    const onAbort = () => {
      desktopBridge()
        .api.cancel(requestId)
        .catch(() => {});
      reject(createAbortError());
    };
    signal.addEventListener("abort", onAbort, { once: true });
    call.then(resolve, reject).finally(() => signal.removeEventListener("abort", onAbort));
  });
}

/** Uploads a file that is too large for the request, and replaces the file in the form with the key of the upload. */
async function stageLargeFiles(
  form: FormData,
  workspaceId: string | null,
  signal?: AbortSignal,
): Promise<FormData> {
  const entries = [...form];
  const largeFiles = entries
    .map(([, value]) => value)
    .filter((value) => value instanceof File)
    .filter((file) => file.size > DIRECT_UPLOAD_THRESHOLD);
  const [file] = largeFiles;
  if (!file) return form;
  if (largeFiles.length > 1) {
    throw createUploadError(`You can upload one file over ${DIRECT_UPLOAD_THRESHOLD / MIB} MB at a time.`);
  }

  throwIfAborted(signal);
  const data = await readBytes(file);
  throwIfAborted(signal);
  const requestId = newRequestId();
  const upload = await cancelOnAbort(
    desktopBridge().uploads.stage(file.name || "upload", file.type, data, workspaceId, requestId),
    signal,
    requestId,
  );

  const newForm = new FormData();
  newForm.append("upload_key", upload.upload_key);
  for (const [name, value] of entries) if (value !== file) newForm.append(name, value);
  return newForm;
}

async function toIpcBody(body: ApiFetchInit["body"]): Promise<ApiRequestBody | undefined> {
  if (body === undefined) return undefined;
  if (typeof body === "string") return { kind: "json", text: body };
  if (!(body instanceof FormData)) throw new Error("Unsupported request body");

  let size = 0;
  const parts: FormPart[] = [];
  for (const [name, value] of body) {
    if (typeof value === "string") {
      parts.push({ kind: "text", name, value });
      continue;
    }
    size += value.size;
    if (size > MAX_UPLOAD_BYTES) {
      throw createUploadError(`This upload exceeds the ${MAX_UPLOAD_BYTES / MIB} MB limit.`);
    }
    const filename = value.name || "upload";
    parts.push({ kind: "file", name, filename, type: value.type, data: await readBytes(value) });
  }
  return { kind: "form", parts };
}

/** Browsers can't read a file that has changed since the user chose it. */
async function readBytes(file: File): Promise<Uint8Array<ArrayBuffer>> {
  const content = await file.arrayBuffer().catch(() => {
    throw createUploadError(`“${file.name}” has changed since you chose it. Choose it again.`);
  });
  return new Uint8Array(content);
}
