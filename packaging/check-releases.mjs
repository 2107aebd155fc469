/** Whoever stands between could change an update that comes in the clear, and the program runs it. */
export default function checkReleases() {
  const { VITE_RELEASES_BASE_URL: address = "" } = process.env;
  if (/^https:\/\/./.test(address)) return;
  throw new Error(`Updates come from https alone. VITE_RELEASES_BASE_URL is "${address}".`);
}
