/**
 * The URL to which the application uploads large files. The region doesn't exist, so nothing leaves this machine by
 * accident. `scripts/run-host.ts` sends these uploads to `STORAGE_PATH` of this service instead.
 */
export const BUCKET_URL = "https://zanquill-uploads.s3.sample-region.amazonaws.com/";
export const STORAGE_PATH = "/storage/";
