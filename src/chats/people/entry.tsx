export { ContactsList } from "./ContactsList";
