export { DataSourcesPage as default } from "#features/settings/data-sources/data-sources-page.tsx";
