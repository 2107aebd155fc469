// What an address looks like to somebody who still has to show that it's theirs.

export const maskEmail = (email: string): string => email.replace(/^(.).*(?=@)/u, "$1•••");
export const maskPhone = (phone: string): string => `••• ${phone.slice(-4)}`;
