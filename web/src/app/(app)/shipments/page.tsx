export { ShipmentsListPage as default } from "#features/shipments/list/shipments-list-page.tsx";
