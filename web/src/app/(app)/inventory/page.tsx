export { InventoryPage as default } from "#features/inventory/stock/inventory-page.tsx";
