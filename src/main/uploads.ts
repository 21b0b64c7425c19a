/*
 * Uploads a file in two steps: it asks the service for a presigned form, then posts that form with
 * the file straight to S3. The first request goes through the API proxy with its authentication,
 * the second uses the bare apiFetch. Problems with an answer from either side end in
 * UploadRejected with a message for the user, while network errors and timeouts of the storage
 * request pass through as they are.
 */
import { z } from "zod";
import type { Bytes, StagedUpload } from "#shared/ipc.ts";
import { type ProxyDependencies, proxyApiRequest } from "./api-proxy.ts";

/** For example, "bucket.s3.amazonaws.com" or "bucket.s3.dualstack.eu-west-1.amazonaws.com". */
const S3_HOST = /^[a-z0-9.-]+\.s3(\.dualstack)?(\.[a-z0-9-]+)?\.amazonaws\.com$/;

/**
 * Limits the storage request alone; the presign request goes through proxyApiRequest without it.
 */
const UPLOAD_TIMEOUT_MS = 5 * 60_000;

const PresignResponseSchema = z.object({
  url: z.string(),
  fields: z.record(z.string(), z.string()),
  upload_key: z.string(),
});

export class UploadRejected extends Error {
  override name = "UploadRejected";
}

export function isS3Target(address: string): boolean {
  const url = URL.parse(address);
  // For text that isn't a URL, parse returns null and the first comparison is false. The host
  // includes any port other than the default, so ":8443" fails the pattern.
  return url?.protocol === "https:" && !url.username && !url.password && S3_HOST.test(url.host);
}

type StagingDependencies = Omit<ProxyDependencies, "timeoutMs"> & { orgId: string | null };

/** Uploads a large file to object storage. Returns the key with which the service finds it. */
export async function stageUpload(
  file: { filename: string; type: string; data: Bytes },
  { orgId, ...proxy }: StagingDependencies,
): Promise<StagedUpload> {
  const type = file.type || "application/octet-stream";
  // Without an organization, spreading null or an empty string adds no header.
  const { status, body } = await proxyApiRequest(
    {
      method: "POST",
      url: `${proxy.apiBaseUrl}/api/v1/uploads/presign`,
      headers: {
        "Content-Type": "application/json",
        Accept: "application/json",
        ...(orgId && { "X-Organization-Id": orgId }),
      },
      body: {
        kind: "json",
        text: JSON.stringify({ filename: file.filename, content_type: type, size: file.data.length }),
      },
    },
    proxy,
  );
  const presignedPost = status === 200 ? parsePresignResponse(body) : null;
  if (!presignedPost)
    throw new UploadRejected(`Zanquill couldn't prepare the upload (HTTP ${status}). Try again.`);
  // Has to come before the form is sent, because the address comes from a response and would
  // receive the file's content.
  if (!isS3Target(presignedPost.url)) throw new UploadRejected("Upload target is not an S3 endpoint");

  const form = new FormData();
  // The signed fields go in ahead of the file, since S3 ignores whatever follows it.
  for (const [name, value] of Object.entries(presignedPost.fields)) form.append(name, value);
  form.append("file", new Blob([file.data], { type }), file.filename);
  const timeoutSignal = AbortSignal.timeout(UPLOAD_TIMEOUT_MS);
  // No authorization header is added here, so the token stays with the API. A redirect is treated
  // as an error because only the original address was checked. Either the caller's signal or the
  // timeout can end the request.
  const response = await proxy.apiFetch(presignedPost.url, {
    method: "POST",
    body: form,
    redirect: "error",
    signal: proxy.signal ? AbortSignal.any([proxy.signal, timeoutSignal]) : timeoutSignal,
  });
  if ([200, 201, 204].includes(response.status)) {
    // The body isn't needed, so it is cancelled to free the connection. A failure to cancel
    // doesn't matter once the file is stored.
    response.body?.cancel().catch(() => {});
    return { upload_key: presignedPost.upload_key };
  }
  const errorText = await response.text().catch(() => "");
  // S3 describes errors in XML. At most 64 characters are taken over into the message, and an
  // unreadable body gives "unknown".
  const errorCode = /<Code>([^<]{1,64})<\/Code>/.exec(errorText)?.[1] ?? "unknown";
  throw new UploadRejected(`The upload failed (HTTP ${response.status} ${errorCode}). Try again.`);
}

/**
 * Returns null for invalid JSON as well as for a wrong shape, so the caller handles both as one
 * failure.
 */
function parsePresignResponse(body: Bytes) {
  try {
    return PresignResponseSchema.parse(JSON.parse(new TextDecoder().decode(body)));
  } catch {
    return null;
  }
}
