/**
 * Where the application is told to send large files. The region doesn't exist, so nothing leaves the machine by
 * accident; what is sent there belongs to `STORAGE_PATH` of this service.
 */
export const BUCKET = "https://zanquill-uploads.s3.sample-region.amazonaws.com/";
export const STORAGE_PATH = "/storage/";
