/*
 * Lets a client upload a file first and refer to it by key in a later form. The presign route
 * reserves a key for a workspace and a size, `handleStorageRequest` attaches the file to that
 * reservation, and `getUploadedFile` hands it to the route that needs it. All three share one map
 * per service, so the steps must run in this order.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { BUCKET_URL } from "./bucket.ts";
import { rejectRequest, requireFound } from "./refusal.ts";
import { type Context, post } from "./route.ts";
import type { Service } from "./service.ts";
import { defineCache } from "./state.ts";
import type { Workspace } from "./workspace.ts";

const MAX_BYTES = 50 * 1024 * 1024;

interface ExpectedUpload {
  workspace: Workspace;
  size: number;
  /**
   * Unset until the storage form arrives; once set, the key accepts no other file.
   */
  file?: File;
}

const getExpectedUploads = defineCache((_: Service) => new Map<string, ExpectedUpload>());

const presign = z.object({
  filename: z.string().min(1).max(255),
  content_type: z.string().min(1),
  size: z.number().int().positive().max(MAX_BYTES),
});

export const uploadRoutes = [
  post("/uploads/presign", { permission: "member", audit: false }, ({ service, workspace, parseBody }) => {
    const { filename, content_type, size } = parseBody(presign);
    // The UUID keeps equal filenames apart. "My file (1).pdf" ends the key as "My_file__1_.pdf".
    const key = `uploads/${randomUUID()}/${filename.replace(/[^\w.-]/g, "_")}`;
    getExpectedUploads(service).set(key, { workspace, size });
    return { url: BUCKET_URL, fields: { key, "Content-Type": content_type }, upload_key: key };
  }),
];

/** Acts as the object storage: accepts the form that `presign` described. */
export async function handleStorageRequest(service: Service, request: Request): Promise<Response> {
  const createErrorResponse = (status: number, code: string) =>
    new Response(`<?xml version="1.0" encoding="UTF-8"?>\n<Error><Code>${code}</Code></Error>`, {
      status,
      headers: { "content-type": "application/xml" },
    });
  if (request.method !== "POST") return createErrorResponse(405, "MethodNotAllowed");
  const form = await request.formData();
  const expectedUpload = getExpectedUploads(service).get(String(form.get("key")));
  const file = form.get("file");
  // No `await` stands between this check and storing the file, so two posts with one key can't
  // both succeed. A form without a key looks up "null", which matches no entry.
  if (!expectedUpload || expectedUpload.file) return createErrorResponse(403, "AccessDenied");
  if (!(file instanceof File)) return createErrorResponse(400, "InvalidArgument");
  // The size must match exactly, which also holds the stored file to the `MAX_BYTES` limit checked
  // at presigning.
  if (file.size !== expectedUpload.size)
    return createErrorResponse(400, file.size > expectedUpload.size ? "EntityTooLarge" : "EntityTooSmall");
  expectedUpload.file = file;
  return new Response(null, { status: 204 });
}

/** Returns the file in a form: the part with this name, or the file uploaded earlier under the form's `upload_key`. */
export function getUploadedFile({ service, workspace, form }: Context, name: string): File {
  const part = form.get(name);
  // A file sent directly wins over an `upload_key`.
  if (part instanceof File) return part;
  const key = form.get("upload_key");
  if (typeof key !== "string")
    rejectRequest(422, [{ loc: ["body", name], msg: "Field required", type: "missing" }]);
  const expectedUpload = getExpectedUploads(service).get(key);
  // An unknown key, a key from another workspace and a key whose file hasn't arrived all end in
  // the same error.
  return requireFound(
    expectedUpload?.workspace === workspace ? expectedUpload.file : undefined,
    "The uploaded file wasn't found. Upload it again.",
  );
}
