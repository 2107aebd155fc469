export { ParticipantTile } from "./ParticipantTile";
export { ReconnectingTile } from "./ReconnectingTile";
export { usePerson } from "./use-person";
export { VolumeSlider } from "./VolumeSlider";
