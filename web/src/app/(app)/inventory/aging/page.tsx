export { InventoryAgingPage as default } from "#features/inventory/aging/aging-page.tsx";
