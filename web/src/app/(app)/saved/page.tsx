export { SavedResearchPage as default } from "#features/sourcing/saved/saved-research-page.tsx";
