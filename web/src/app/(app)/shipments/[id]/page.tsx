export { ShipmentDetailPage as default } from "#features/shipments/detail/shipment-detail-page.tsx";
