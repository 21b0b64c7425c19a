export { TrackedSellerRoute as default } from "#features/seller-tracking/seller/tracked-seller-page.tsx";
