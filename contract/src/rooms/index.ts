export interface RoomsCalls {}
