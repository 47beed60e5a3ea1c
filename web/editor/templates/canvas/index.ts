import "./drops";
