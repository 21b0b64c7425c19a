export { BulkUploadPage as default } from "#features/listings/bulk/bulk-upload-page.tsx";
