export { CallSessionWiring } from "./CallSessionWiring";
export { loadCallRoom, openCallRoom, type RoomPass } from "./open-call-room";
