export { formatDateTime } from "@/text/dates";
