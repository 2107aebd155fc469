export { SoundboardIcon } from "./SoundboardIcon";
