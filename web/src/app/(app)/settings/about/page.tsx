export { AboutPage as default } from "#features/settings/about/about-page.tsx";
