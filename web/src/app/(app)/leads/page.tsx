export { LeadsPage as default } from "#features/sourcing/leads/leads-page.tsx";
