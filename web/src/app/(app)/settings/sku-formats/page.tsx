export { SkuFormatsPage as default } from "#features/listings/sku-formats/sku-formats-page.tsx";
