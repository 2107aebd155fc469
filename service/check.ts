import { obey } from "./command-line";
import { checkFolder } from "./core/database";
import { checkPort } from "./http/port";

/* Whether the service could start with these options. Asked before anything is built for it: what one that
   runs already has to show would go with the older build. */
await obey(import.meta.url, async ({ host, port, data }) => {
  await checkPort(host, port);
  checkFolder(data);
});
