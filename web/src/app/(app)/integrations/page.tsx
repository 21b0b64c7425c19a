export { IntegrationsPage as default } from "#features/integrations/page/integrations-page.tsx";
