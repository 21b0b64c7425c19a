export { WatchlistsPage as default } from "#features/sourcing/watchlists/watchlists-page.tsx";
