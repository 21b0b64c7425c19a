export { KeepaTokensPage as default } from "#features/settings/keepa-tokens/keepa-tokens-page.tsx";
