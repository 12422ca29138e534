export interface CarsCalls {}
