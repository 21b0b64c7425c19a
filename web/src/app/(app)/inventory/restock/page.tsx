export { RestockPage as default } from "#features/inventory/restock/restock-page.tsx";
