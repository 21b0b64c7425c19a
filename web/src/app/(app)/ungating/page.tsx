export { UngatingPage as default } from "#features/eligibility/approvals/ungating-page.tsx";
