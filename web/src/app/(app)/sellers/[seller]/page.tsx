export { SellerProfilePage as default } from "#features/sellers/profile/seller-profile-page.tsx";
