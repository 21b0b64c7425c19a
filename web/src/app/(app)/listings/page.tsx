export { ListingsPage as default } from "#features/listings/list/listings-page.tsx";
