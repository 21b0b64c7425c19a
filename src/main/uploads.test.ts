/*
 * Runs stageUpload against a fake apiFetch that records its requests. The first request gets the
 * presign answer and later ones the storage answer, which lets each test break one of the two
 * steps. A separate test covers which addresses count as upload targets.
 */
import { expect, test } from "vitest";
import { isS3Target, stageUpload } from "./uploads.ts";

const API = "http://127.0.0.1:8000";
const TARGET = "https://uploads.s3.eu-west-1.amazonaws.com/";

/**
 * The storage answer defaults to an empty 204, so tests about the first step can leave it out.
 */
function stage(presign: () => Response, storage: () => Response = () => new Response(null, { status: 204 })) {
  const requests: Request[] = [];
  const result = stageUpload(
    { filename: "prices.csv", type: "", data: new Uint8Array([1, 2, 3]) },
    {
      apiBaseUrl: API,
      orgId: "o1",
      auth: {
        generation: 1,
        accessToken: async () => "t1",
        refresh: async () => false,
        handleUnauthorized: async () => {},
      },
      apiFetch: async (url, init) => {
        // Wrapping the arguments in a Request lets the tests read the final headers and the
        // encoded form, as a server would.
        requests.push(new Request(url, init));
        return requests.length === 1 ? presign() : storage();
      },
    },
  );
  // The result is still a pending promise, so a test can also expect it to reject. The request
  // list keeps filling until the promise settles.
  return { requests, result };
}

const createPresignResponse = (url = TARGET) =>
  Response.json({ url, fields: { key: "tmp/1", policy: "p" }, upload_key: "u1" });

test("gets an upload URL from the service, and sends the file there without the token", async () => {
  const { requests, result } = stage(createPresignResponse);
  expect(await result).toEqual({ upload_key: "u1" });
  // Read only after the result has been awaited, because the second request doesn't exist before
  // that.
  const [presign, upload] = requests;
  expect(presign?.url).toBe(`${API}/api/v1/uploads/presign`);
  expect(presign?.headers.get("x-organization-id")).toBe("o1");
  // The file was staged with an empty type, which falls back to the general binary type. The size
  // is that of the three data bytes.
  expect(await presign?.json()).toEqual({
    filename: "prices.csv",
    content_type: "application/octet-stream",
    size: 3,
  });
  expect(upload?.url).toBe(TARGET);
  expect(upload?.headers.has("authorization")).toBe(false);
  const form = [...(await upload!.formData())];
  // The file has to be the last field, because S3 ignores form fields that come after it.
  expect(form.map(([name]) => name)).toEqual(["key", "policy", "file"]);
  expect(form[2]?.[1]).toMatchObject({ name: "prices.csv", size: 3 });
});

// "<html>" with status 200 shows that an unreadable body counts as a failed preparation too. The
// storage rows cover an error code found in the XML and the "unknown" used when there is none.
test.each([
  [
    "Zanquill couldn't prepare the upload (HTTP 403). Try again.",
    () => new Response("", { status: 403 }),
    undefined,
  ],
  ["Zanquill couldn't prepare the upload (HTTP 200). Try again.", () => new Response("<html>"), undefined],
  ["Upload target is not an S3 endpoint", () => createPresignResponse(API), undefined],
  [
    "The upload failed (HTTP 403 EntityTooLarge). Try again.",
    createPresignResponse,
    () => new Response("<Error><Code>EntityTooLarge</Code></Error>", { status: 403 }),
  ],
  [
    "The upload failed (HTTP 500 unknown). Try again.",
    createPresignResponse,
    () => new Response("", { status: 500 }),
  ],
])("%s", async (message, presign, storage) => {
  await expect(stage(presign, storage).result).rejects.toMatchObject({ name: "UploadRejected", message });
});

test("accepts only S3 buckets over https as upload targets", () => {
  const accepted = ["https://b.s3.amazonaws.com/", "https://a.b.s3.dualstack.us-east-1.amazonaws.com/x"];
  // Each address breaks one rule: plain http, a user name, no bucket in the host, a longer host
  // that merely contains the S3 name, an extra port, and text that isn't a URL.
  const refused = [
    "http://b.s3.amazonaws.com/",
    "https://user@b.s3.amazonaws.com/",
    "https://s3.amazonaws.com/b",
    "https://b.s3.amazonaws.com.evil.example/",
    "https://b.s3.amazonaws.com:8443/",
    "b.s3.amazonaws.com",
  ];
  expect(accepted.filter(isS3Target)).toEqual(accepted);
  expect(refused.filter(isS3Target)).toEqual([]);
});
