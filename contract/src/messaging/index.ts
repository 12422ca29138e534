export interface MessagingCalls {}
