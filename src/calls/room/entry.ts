export { CallSessionWiring } from "./CallSessionWiring";
export { loadCallRoom, openCallRoom, type RoomEnd, type RoomPass } from "./open-call-room";
