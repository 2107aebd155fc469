import type { Engine } from "../core/engine";
import type { MethodTable } from "../core/methods";
import type { Media } from "../media/media";
import type { Cast } from "./cast";
import type { Stock } from "./stock";
import type { Story } from "./story";

/** What is filled. */
export type Ground = { engine: Engine; methods: MethodTable; media: Media };

/** What every chat of the demo data is told from. */
export type World = { story: Story; cast: Cast; stock: Stock };
