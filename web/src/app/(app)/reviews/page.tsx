export { ReviewRequestsPage as default } from "#features/reviews/page/review-requests-page.tsx";
