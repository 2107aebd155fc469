export { AudioLevelBar } from "./AudioLevelBar";
export { ParticipantTile } from "./ParticipantTile";
export { ReconnectingTile } from "./ReconnectingTile";
export { VolumeSlider } from "./VolumeSlider";
