/** Before anything of the page looks: `lang=ru&theme=paper` in the address. */
const options = new URLSearchParams(location.search);
const stored = {
  "ulmera:language": options.get("lang"),
  "ulmera-theme": options.get("theme"),
};
for (const [key, value] of Object.entries(stored)) if (value) localStorage.setItem(key, value);

void import("./call/page");
