import { randomUUID } from "node:crypto";
import { z } from "zod";
import { BUCKET } from "./bucket.ts";
import { found, refuse } from "./refusal.ts";
import { type Context, post } from "./route.ts";
import type { Service } from "./service.ts";
import { derivedOf } from "./state.ts";
import type { Workspace } from "./workspace.ts";

const MAX_BYTES = 50 * 1024 * 1024;

interface Slot {
  workspace: Workspace;
  size: number;
  file?: File;
}

const slots = derivedOf((_: Service) => new Map<string, Slot>());

const presign = z.object({
  filename: z.string().min(1).max(255),
  content_type: z.string().min(1),
  size: z.number().int().positive().max(MAX_BYTES),
});

export const uploadRoutes = [
  post("/uploads/presign", { right: "member", audit: false }, ({ service, workspace, body }) => {
    const { filename, content_type, size } = body(presign);
    const key = `uploads/${randomUUID()}/${filename.replace(/[^\w.-]/g, "_")}`;
    slots(service).set(key, { workspace, size });
    return { url: BUCKET, fields: { key, "Content-Type": content_type }, upload_key: key };
  }),
];

/** Acts as the object storage: accepts the form that `presign` described. */
export async function store(service: Service, request: Request): Promise<Response> {
  const denied = (status: number, code: string) =>
    new Response(`<?xml version="1.0" encoding="UTF-8"?>\n<Error><Code>${code}</Code></Error>`, {
      status,
      headers: { "content-type": "application/xml" },
    });
  if (request.method !== "POST") return denied(405, "MethodNotAllowed");
  const form = await request.formData();
  const slot = slots(service).get(String(form.get("key")));
  const file = form.get("file");
  if (!slot || slot.file) return denied(403, "AccessDenied");
  if (!(file instanceof File)) return denied(400, "InvalidArgument");
  if (file.size !== slot.size)
    return denied(400, file.size > slot.size ? "EntityTooLarge" : "EntityTooSmall");
  slot.file = file;
  return new Response(null, { status: 204 });
}

/** Returns the file in a form: the part with this name, or the file uploaded earlier under the form's `upload_key`. */
export function uploaded({ service, workspace, form }: Context, name: string): File {
  const part = form.get(name);
  if (part instanceof File) return part;
  const key = form.get("upload_key");
  if (typeof key !== "string") refuse(422, [{ loc: ["body", name], msg: "Field required", type: "missing" }]);
  const slot = slots(service).get(key);
  return found(
    slot?.workspace === workspace ? slot.file : undefined,
    "The uploaded file wasn't found. Upload it again.",
  );
}
